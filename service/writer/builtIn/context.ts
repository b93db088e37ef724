import type { Scene } from '../scene.ts'
import { type Standing, standingOf } from './conversation.ts'
import { type Phrasebook, phrasebook } from './phrasebook.ts'
import { type Talker, talkerOf } from './whoTalks.ts'

/** Everything that a reply is made of. */
export interface ReplyContext {
  scene: Scene
  talker: Talker
  book: Phrasebook
  standing: Standing
}

export function contextFor(scene: Scene): ReplyContext {
  const talker = talkerOf(scene.character)
  return { scene, talker, book: phrasebook(scene, talker.manner), standing: standingOf(scene, talker) }
}
