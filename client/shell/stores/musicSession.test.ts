/*
 * Drives a listening session through its public methods and through `forgetChat`, which also drops
 * the talk beside the song. State and talk are held in module variables backed by device storage,
 * so `clear` has to run after each test, or the next one would begin with a session already going.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { forgetChat } from './forgetChat.ts'
import { musicSession } from './musicSession.ts'

afterEach(() => musicSession.clear())

test('without a session there is nothing to change', () => {
  expect(musicSession.updateSong({ title: 'x' })).toBeNull()
  expect(musicSession.enqueue({ id: 1 })).toBeNull()
  expect(musicSession.getState()).toBeNull()
})

test('a song already in the queue is not queued again', () => {
  // 1.5 is no integer, so the index falls back to 0 and stays there while songs are queued.
  musicSession.startSession({ queueIndex: 1.5, queue: [{ id: 1, platform: 'a' }] })
  musicSession.enqueue({ id: 1, platform: 'a' })
  const session = musicSession.enqueue({ id: 1, platform: 'b' })
  expect(session?.queue).toEqual([
    { id: 1, platform: 'a' },
    { id: 1, platform: 'b' },
  ])
  expect(session?.queueIndex).toBe(0)
})

test('the next song keeps the same character and requests its address again', () => {
  musicSession.startSession({ songUrl: '/old.mp3', songCover: '/old.png', sourceName: '安' })
  musicSession.addMessage({ role: 'user', content: '好听' })
  // Without a cover the old one stays, and without a platform "audius" is filled in.
  const session = musicSession.updateSong({ id: 9, title: '夜曲' })
  expect(session).toMatchObject({
    songId: '9',
    songUrl: '',
    songCover: '/old.png',
    sourceName: '安',
    songPlatform: 'audius',
  })
  expect(musicSession.getMessages()).toMatchObject([{ content: '好听' }])
  // The stored `sourceId` is '' while the new one is undefined, so this counts as another
  // character and empties the talk, though its last entry is the user's.
  musicSession.startSession({})
  expect(musicSession.getMessages()).toEqual([])
})

test('a talk beside a song goes with the chat of its character, and with no other', () => {
  musicSession.startSession({ sourceId: 'a' })
  musicSession.addMessage({ role: 'user', content: '好听' })
  forgetChat('b')
  expect(musicSession.getMessages()).toHaveLength(1)
  forgetChat('a')
  expect(musicSession.getMessages()).toEqual([])
  expect(musicSession.getState()?.active).toBe(true)
})

test('a full device still plays on', () => {
  // Nothing can be written or read back here, so the title can only come from the state in memory.
  vi.stubGlobal('localStorage', { getItem: () => null, clear() {} })
  musicSession.startSession({ songTitle: '夜曲' })
  expect(musicSession.getState()?.songTitle).toBe('夜曲')
})
