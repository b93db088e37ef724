/*
 * Runs inside the page to read, and if asked first extend, its IndexedDB store of audio; writing
 * and reading share one transaction, so the put comes before the keys are collected.
 */
import type { Page } from '@playwright/test'

/** The keys of the spoken replies, after `added` has joined them. */
export const spokenReplies = (page: Page, added?: string) =>
  page.evaluate(
    (key) =>
      new Promise<IDBValidKey[]>((resolve, reject) => {
        const opening = indexedDB.open('rerev_tts_cache', 1)
        // Creates the store for a page that hasn't cached anything yet.
        opening.onupgradeneeded = () => opening.result.createObjectStore('audio')
        opening.onerror = reject
        opening.onsuccess = () => {
          const store = opening.result.transaction('audio', 'readwrite').objectStore('audio')
          if (key) store.put({ key, blob: new Blob(['RIFF']), t: Date.now() }, key)
          const reading = store.getAllKeys()
          reading.onsuccess = () => {
            opening.result.close()
            resolve(reading.result)
          }
        }
      }),
    added,
  )
