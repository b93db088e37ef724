/*
 * Gathers what a reply needs from one scene. The talker must come first, since the phrasebook
 * takes its manner and the situation is read with it.
 */
import type { Scene } from '../scene.ts'
import { type Situation, situationOf } from './conversation.ts'
import { type Phrasebook, phrasebook } from './phrasebook.ts'
import { type Talker, talkerOf } from './talker.ts'

/** Everything that a reply is made of. */
export interface ReplyContext {
  scene: Scene
  talker: Talker
  book: Phrasebook
  situation: Situation
}

export function contextFor(scene: Scene): ReplyContext {
  const talker = talkerOf(scene.character)
  return { scene, talker, book: phrasebook(scene, talker.manner), situation: situationOf(scene, talker) }
}
