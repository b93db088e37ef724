/*
 * Manages the places for chat files and screenshots in the wizard. Adding a file fills a slot and
 * starts its upload at once; the reply puts the parsed text into that same slot. The texts of the
 * finished slots are joined in the order in which their uploads ended, whatever their places on
 * the screen. A chat handed over from elsewhere takes the first file slot, already done.
 */
import { computed, onScopeDispose, reactive } from 'vue'
import { FILE_SEPARATOR } from '../../../contract/characters/imports.ts'
import { deriveSlug } from '../../../contract/characters/slugs.ts'
import { numberOf, textOf } from '../../../contract/fields.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { takeHandedChat } from '../importedChat.ts'
import { wizardClient } from './wizardClient.ts'

export type ImportTab = 'file' | 'image'

export interface ImportSlot {
  id: number
  /** Undefined while the slot is empty. */
  fileName?: string
  previewUrl?: string
  status: 'idle' | 'uploading' | 'done' | 'error'
  error: string
  charCount: number
  text: string
  /** The order in which its upload finished. */
  arrival: number
}

const FILE_SLOTS = 9
const FIRST_PICTURE_SLOTS = 6

/** The files and screenshots of the chat, each uploaded as soon as it is added. */
export function useImportSlots(name: () => string) {
  // One growing counter serves ids and arrivals, so neither repeats. The 15 empty slots take 0 to
  // 14; a first file then gets id 15 and, once uploaded, arrival 16.
  let count = 0
  // Each slot is reactive by itself, because upload keeps writing to the object it was given even
  // after the slot has moved.
  const newSlot = (fields: Partial<ImportSlot> = {}): ImportSlot =>
    reactive({ id: count++, status: 'idle', error: '', charCount: 0, text: '', arrival: 0, ...fields })
  const emptySlots = (length: number) => Array.from({ length }, () => newSlot())
  const lists = reactive({ file: emptySlots(FILE_SLOTS), image: emptySlots(FIRST_PICTURE_SLOTS) })

  const handed = takeHandedChat()
  if (handed) {
    const { fileName, parsed_text: text, char_count: charCount } = handed
    // Its arrival stays 0, below that of an upload, so its text comes first.
    lists.file[0] = newSlot({ fileName, text, charCount, status: 'done' })
  }

  const done = computed(() => [...lists.file, ...lists.image].filter(({ status }) => status === 'done'))
  // The filter makes a new array, so sorting it leaves the order of the done list untouched.
  const combinedText = computed(() =>
    done.value
      .filter(({ text }) => text)
      .sort((one, other) => one.arrival - other.arrival)
      .map(({ text }) => text)
      .join(FILE_SEPARATOR),
  )

  async function upload(slot: ImportSlot, file: File) {
    slot.status = 'uploading'
    try {
      const reply = await wizardClient.upload(file, deriveSlug(name()), name())
      const preview = textOf(reply.preview)
      slot.status = reply.status === 'ok' ? 'done' : 'error'
      slot.error = textOf(reply.error) || '上传失败'
      slot.charCount = numberOf(reply.char_count) || preview.length
      slot.text = textOf(reply.parsed_text) || preview
      slot.arrival = count++
    } catch (failure) {
      slot.status = 'error'
      slot.error = failureText(failure, '网络错误')
      showToast(`上传文件失败: ${slot.error}`, 'error')
    }
  }

  function add(tab: ImportTab, files: File[]) {
    const list = lists[tab]
    for (const file of files) {
      const empty = list.findIndex(({ fileName }) => fileName === undefined)
      // Files stop at nine, and the return also drops the rest of the batch, so there is one
      // alert. Pictures have no such limit: the list grows past six.
      if (empty < 0 && tab === 'file') return window.alert('文件已满（最多 9 个）')
      const slot = newSlot({
        fileName: file.name,
        previewUrl: tab === 'image' ? URL.createObjectURL(file) : undefined,
      })
      list[empty < 0 ? list.length : empty] = slot
      // Not awaited, so the uploads run side by side and may finish in another order than they
      // were added.
      void upload(slot, file)
    }
  }

  function release(slot?: ImportSlot) {
    // An object URL keeps the picture in memory until it is revoked.
    if (slot?.previewUrl) URL.revokeObjectURL(slot.previewUrl)
  }
  onScopeDispose(() => lists.image.forEach(release))

  return {
    lists,
    combinedText,
    hasDone: computed(() => done.value.length > 0),
    add,
    remove(tab: ImportTab, index: number) {
      release(lists[tab][index])
      // An empty slot takes its place, so the others keep their index. An upload still running
      // writes to the detached slot, and its text no longer counts.
      lists[tab][index] = newSlot()
    },
    move(tab: ImportTab, from: number, to: number) {
      // The inner splice runs first, so the index to refers to the shortened list: moving 0 to 2
      // in a, b, c gives b, c, a.
      lists[tab].splice(to, 0, ...lists[tab].splice(from, 1))
    },
  }
}

export type ImportSlots = ReturnType<typeof useImportSlots>
