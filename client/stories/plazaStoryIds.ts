// The stories that the user has taken from the plaza, newest first.
import { idOf, listOf } from '../../contract/fields.ts'
import { deviceStorage } from '../kit/storage.ts'

const KEY = 'rerev_plaza_story_ids_v1'
const MOST = 100

export const readPlazaStoryIds = () => listOf(deviceStorage.json(KEY), idOf).filter(Boolean).slice(0, MOST)

export function rememberPlazaStoryId(storyId: unknown) {
  const id = idOf(storyId).trim()
  if (id)
    deviceStorage.setJson(KEY, [id, ...readPlazaStoryIds().filter((other) => other !== id)].slice(0, MOST))
}
