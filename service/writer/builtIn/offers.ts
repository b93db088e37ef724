import { picture, type TuneName, tune, tunes } from '../keepsakes.ts'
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

/** The character's own tune first, then others that it knows. */
export function song({ manner, life }: Talker, book: Phrasebook): string | undefined {
  const own = life ? [life.tune] : []
  const known = [...own, ...(Object.keys(tunes) as TuneName[])]
  const name = known.find((one) => book.lastSaid(tune(one)) === Number.POSITIVE_INFINITY)
  return name && `${book.say(manner.replies.song)}\n${tune(name)}`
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
export function recall(
  { facts, now, character }: Scene,
  { manner }: Talker,
  book: Phrasebook,
): string | undefined {
  const { replies } = manner
  const past = facts.find(
    ({ kind, value, due }) =>
      kind === 'plan' && due !== null && due <= now && now - due < 3 * day && !book.hasNamed(value, due),
  )
  if (past) return book.say(replies.recallPlan, { x: past.value })

  const old = facts.find(
    ({ kind, value, at }) =>
      (kind === 'likes' || kind === 'pet') &&
      now - at / 1000 > 6 * hour &&
      !book.hasNamed(petName(value), now - 2 * day),
  )
  if (old)
    return book.say(old.kind === 'pet' ? replies.recallPet : replies.recallLikes, { x: petName(old.value) })

  const memory = book.pick(book.fresh(speakable(character.memory)))
  const openings = book.fresh(replies.recallMemory.split('\n').filter(Boolean))
  return memory && openings.length ? book.say(openings, { x: memory }) : undefined
}

/** "猫叫豆包" is called 豆包. */
export const petName = (pet: string) => /(?:叫|是)(.+)$/.exec(pet)?.[1] ?? pet

const momentsOf = ({ manner, life }: Talker) =>
  life?.moments ?? manner.replies.moment.split('\n').filter(Boolean)

/** A small thing from the character's own day. */
export function moment(scene: Scene, talker: Talker, book: Phrasebook): string | undefined {
  const { imageSharing } = scene.character
  const mayShow = imageSharing === 'active' ? 0.3 : imageSharing === 'occasional' ? 0.15 : 0
  const shown = book.chance(mayShow) ? photo(scene, talker, book) : undefined
  const fresh = book.fresh(momentsOf(talker))
  return shown ?? (fresh.length ? book.say(fresh) : undefined)
}

/** What the character begins when the conversation has come to a halt. */
export function newSubject(
  scene: Scene,
  talker: Talker,
  { story }: Standing,
  book: Phrasebook,
  mayTellStory: boolean,
) {
  const { manner } = talker
  const due = scene.facts.some(({ due }) => due !== null && due < scene.now)
  const remembered = due || book.chance(0.15) ? recall(scene, talker, book) : undefined
  if (remembered) return remembered
  if (story?.nextPart) return `${book.say(manner.replies.resume)}\n${story.nextPart.replaceAll('|', '\n')}`

  const questions = book.fresh(manner.questions.flatMap(([ask = '']) => ask))
  if (questions.length && book.chance(0.45)) return book.say(questions)
  const begun = mayTellStory && book.chance(0.3) ? beginStory(talker, book) : undefined
  if (begun) return `${book.say(manner.replies.offerStory)?.split('\n')[0]}\n${begun}`
  return moment(scene, talker, book) ?? book.say(questions.length ? questions : momentsOf(talker))
}
