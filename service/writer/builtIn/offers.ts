import type { Fact } from '../../store/facts.ts'
import { picture, tune } from '../keepsakes.ts'
import type { Scene } from '../scene.ts'
import type { Standing } from './conversation.ts'
import type { Phrasebook } from './phrasebook.ts'
import { anyonesPictures, type Talker } from './whoTalks.ts'

const hour = 3600_000
const day = 24 * hour

/** A picture with a word about it; undefined when the character sends none. */
export function photo({ character }: Scene, { manner, life }: Talker, book: Phrasebook): string | undefined {
  if (character.imageSharing === 'off') return
  const own = life?.photos ?? []
  const fresh = own.filter(([name]) => book.lastSaid(picture(name)) === Number.POSITIVE_INFINITY)
  const [name, words] = book.pick(fresh) ?? []
  if (name && words) return `${words}\n${picture(name)}`
  const others = anyonesPictures.filter((one) => book.lastSaid(picture(one)) > 60)
  const other = book.pick(others)
  return other && `${book.say(manner.replies.photo)}\n${picture(other)}`
}

export function song({ character }: Scene, { manner, life }: Talker, book: Phrasebook): string | undefined {
  return life && `${book.say(manner.replies.song)}\n${tune(life.tune, character.name)}`
}

export function beginStory({ life }: Talker, book: Phrasebook): string | undefined {
  const first = (life?.stories ?? []).flatMap(([part = '']) => part)
  return book.pick(book.fresh(first))?.replaceAll('|', '\n')
}

/** Lines of the shared memory that can be said as they stand: such as speak of "you" and "me". */
const speakable = (memory: string) =>
  memory
    .split('\n')
    .map((line) => line.replace(/^\s*[-*·]\s*/, '').trim())
    .filter(
      (line) =>
        /[你我]/.test(line) && !/用户|对方|[他她]|TA/.test(line) && line.length > 5 && line.length < 50,
    )

/** Something that the user told some time ago and hasn't been asked about since. */
export function recall(scene: Scene, { manner }: Talker, book: Phrasebook): string | undefined {
  const { facts, now, character } = scene
  const isOpen = ({ value }: Fact) => book.lastSaid(petName(value)) > 60
  const past = facts.find(
    ({ kind, due }) => kind === 'plan' && due !== null && due < now && now - due < 3 * day,
  )
  if (past && isOpen(past)) return book.say(manner.replies.recallPlan, { x: past.value })

  const old = facts.filter((fact) => now - fact.at / 1000 > 6 * hour && isOpen(fact))
  const kind = { likes: manner.replies.recallLikes, pet: manner.replies.recallPet }
  for (const { kind: about, value } of old) {
    if (about === 'likes' || about === 'pet') return book.say(kind[about], { x: petName(value) })
  }
  const memory = book.pick(book.fresh(speakable(character.memory)))
  return memory && book.say(manner.replies.recallMemory, { x: memory })
}

/** "猫叫豆包" is called 豆包. */
export const petName = (pet: string) => /(?:叫|是)(.+)$/.exec(pet)?.[1] ?? pet

/** What the character adds to a reply to keep the conversation going. */
export function somethingOfItsOwn(scene: Scene, talker: Talker, standing: Standing, book: Phrasebook) {
  const { manner, life } = talker
  const { imageSharing } = scene.character
  const moments = life?.moments ?? manner.replies.moment.split('\n').filter(Boolean)
  const freshMoments = book.fresh(moments)
  const questions = book.fresh(manner.questions.flatMap(([ask = '']) => ask))
  const due = scene.facts.some(({ due }) => due !== null && due < scene.now)
  const mayShow = imageSharing === 'active' ? 0.14 : imageSharing === 'occasional' ? 0.07 : 0

  if (due || book.chance(0.1)) {
    const remembered = recall(scene, talker, book)
    if (remembered) return remembered
  }
  if (book.chance(mayShow)) return photo(scene, talker, book)
  if (questions.length && standing.questionsInARow < 2 && book.chance(0.5)) return book.say(questions)
  if (freshMoments.length && book.chance(0.7)) return book.say(freshMoments)
  const story = beginStory(talker, book)
  if (story) return `${book.say(manner.replies.offerStory)}\n${story}`
  return book.say(freshMoments.length ? freshMoments : questions)
}
