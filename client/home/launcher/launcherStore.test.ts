/*
 * Checks how the launcher store reads, cleans and writes its record, using the real device storage
 * on top of `localStorage`. Each test writes a record or starts with none, creates a store and
 * compares both its state and the stored text. Restarts are played by creating a second store on
 * the same storage.
 */
import { beforeEach, expect, test } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { createLauncherStore, LAUNCHER_KEY } from './launcherStore.ts'

beforeEach(() => localStorage.clear())

const app = (appKey: string) => ({ id: `app:${appKey}`, type: 'app', page: 2, appKey })
/**
 * Strings are stored as they are, so that broken JSON can be tried; other values are serialised
 * first.
 */
const storeWith = (state: unknown) => {
  deviceStorage.setText(LAUNCHER_KEY, typeof state === 'string' ? state : JSON.stringify(state))
  return createLauncherStore()
}

// In turn: no record, unparsable text, valid JSON that isn't an object, and `blocks` that isn't a
// list.
test.each([undefined, '{broken', 'null', '{"blocks":7}'])(
  '%s gives the defaults and leaves it alone',
  (text) => {
    const { getLauncherState } = text === undefined ? createLauncherStore() : storeWith(text)
    const { blocks, hotseat, folders } = getLauncherState()
    expect(blocks.map(({ id }) => id).join()).toBe(
      'fav,agent,rerev,app:album,app:listen,app:plaza,app:proactive',
    )
    expect([hotseat.length, folders]).toEqual([2, []])
    expect(deviceStorage.text(LAUNCHER_KEY)).toBe(text)
  },
)

// `x` names its app by the old `key`. The first folder loses both its items and goes with them,
// while the missing hotseat gets its two defaults.
test('apps that are never shown are removed, also from folders and from the stored record', () => {
  const { getLauncherState } = storeWith({
    blocks: [
      app('album'),
      app('story'),
      { id: 'x', type: 'app', page: 2, key: 'pet' },
      null,
      { type: 'app' },
    ],
    folders: [
      { id: 'folder:1', name: '旧', items: ['story', { appKey: 'pet' }] },
      { id: 'folder:2', name: '常用', items: ['story', 'album'] },
    ],
  })
  const { blocks, hotseat, folders } = getLauncherState()
  expect(blocks).toEqual([app('album')])
  expect(hotseat).toHaveLength(2)
  expect(folders).toEqual([{ id: 'folder:2', name: '常用', items: ['album'] }])
  expect(deviceStorage.json(LAUNCHER_KEY)).toEqual({ blocks, hotseat, folders })
})

test('a change outlives a restart', () => {
  const first = createLauncherStore()
  const folders = [{ id: 'folder:1', name: '常用', items: ['album'] }]
  first.setFolders(folders)
  // The new store has no state of its own, so the folders can only come from storage.
  expect(createLauncherStore().getFolders()).toEqual(folders)
  first.resetLauncher()
  expect(createLauncherStore().getFolders()).toEqual([])
})
