/*
 * Keeps the home layout in memory and in one JSON record on the device. The first read loads the
 * record, drops hidden apps and falls back to defaults; later reads return the same state. Setters
 * replace one list each and go through `change`, which also deletes photos of removed blocks
 * before it saves.
 */
import { deviceStorage, type GuardedStorage } from '../../kit/storage.ts'
import { photoKey } from '../widgets/photoKey.ts'
import {
  blocksOf,
  foldersOf,
  isHiddenApp,
  type LauncherBlock,
  type LauncherFolder,
  type LauncherState,
} from './records.ts'

export const LAUNCHER_KEY = 'rerev_launcher_v1'

/**
 * The id leaves the page out, so by default `app:album` occurs both in the blocks and in the
 * hotseat.
 */
const app = (appKey: string, page: LauncherBlock['page']): LauncherBlock => ({
  id: `app:${appKey}`,
  type: 'app',
  page,
  appKey,
})

const defaultHotseat = () => [app('album', 'hotseat'), app('listen', 'hotseat')]

const defaults = (): LauncherState => ({
  blocks: [
    { id: 'fav', type: 'fav', page: 1 },
    { id: 'agent', type: 'agent', page: 1 },
    { id: 'rerev', type: 'rerev', page: 1 },
    ...['album', 'listen', 'plaza', 'proactive'].map((key) => app(key, 2)),
  ],
  hotseat: defaultHotseat(),
  folders: [],
})

/** Old records name an app by `key`. */
const isShown = (block: LauncherBlock & { key?: unknown }) =>
  block.type !== 'app' || !isHiddenApp(block.appKey || block.key)

function load(storage: GuardedStorage): LauncherState {
  // The fields are typed as unknown because a stored record can have any shape.
  const stored = storage.json(LAUNCHER_KEY) as Partial<Record<keyof LauncherState, unknown>> | undefined
  // Without a list of blocks the defaults are used and nothing is written, so an unreadable record
  // stays as it was.
  if (!Array.isArray(stored?.blocks)) return defaults()
  const state: LauncherState = {
    blocks: blocksOf(stored.blocks).filter(isShown),
    hotseat: Array.isArray(stored.hotseat) ? blocksOf(stored.hotseat).filter(isShown) : defaultHotseat(),
    folders: foldersOf(stored.folders),
  }
  const text = JSON.stringify(state)
  // Writes only if cleaning changed something. The texts are compared, so a different order of
  // keys also counts as a change.
  if (text !== storage.text(LAUNCHER_KEY)) storage.setText(LAUNCHER_KEY, text)
  return state
}

/** Holds the home layout. Don't mutate its lists: copy one, change the copy and pass it to a setter. */
export function createLauncherStore(storage = deviceStorage) {
  let state: LauncherState | undefined
  const getLauncherState = () => {
    // Loading waits for the first use, so creating a store doesn't read storage.
    state ??= load(storage)
    return state
  }
  const change = (part: Partial<LauncherState>) => {
    const { blocks, hotseat, folders } = { ...getLauncherState(), ...part }
    // A photo is large, and nothing could show it again once its block is gone
    for (const { id, widgetKey } of getLauncherState().blocks) {
      if (widgetKey === 'photo' && !blocks.some((block) => block.id === id)) storage.remove(photoKey(id))
    }
    state = { blocks, hotseat, folders }
    storage.setJson(LAUNCHER_KEY, state)
  }
  return {
    getLauncherState,
    getBlocks: () => getLauncherState().blocks,
    getHotseat: () => getLauncherState().hotseat,
    getFolders: () => getLauncherState().folders,
    setBlocks: (blocks: LauncherBlock[]) => change({ blocks }),
    setHotseat: (hotseat: LauncherBlock[]) => change({ hotseat }),
    setFolders: (folders: LauncherFolder[]) => change({ folders }),
    // Goes through `change` so that photos of blocks missing from the defaults are removed too.
    resetLauncher: () => change(defaults()),
  }
}

/**
 * The app's shared store. Its methods use closures instead of `this`, so they can be exported one
 * by one.
 */
const launcherStore = createLauncherStore()
export const {
  getLauncherState,
  getBlocks,
  getHotseat,
  getFolders,
  setBlocks,
  setHotseat,
  setFolders,
  resetLauncher,
} = launcherStore
