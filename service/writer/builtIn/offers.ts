import { DAY_MS, HOUR_MS } from '../../time.ts'
import { picture, type TuneName, tune, tunes } from '../bundledMedia.ts'
import type { Scene } from '../scene.ts'
import type { Situation } from './conversation.ts'
import type { Phrasebook } from './phrasebook.ts'
import { anyonesPictures, type Talker } from './talker.ts'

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

/** Whether two texts are about the same thing: they share two consecutive meaningful characters. */
export function shareWords(one: string, other: string): boolean {
  const words = one.replace(/[^\p{Script=Han}]|[我你他她它的了是在不这那有]/gu, ' ').split(/\s+/)
  return words.some((word) =>
    Array.from(word).some((_, at) => at > 0 && other.includes(word.slice(at - 1, at + 1))),
  )
}

/** Lines of the shared memory that can be said verbatim: those about "you" and "me". */
export const speakable = (memory: string) =>
  memory
    .split('\n')
    .map((line) => line.replace(/^\s*[-*·]\s*/, '').trim())
    .filter(
      (line) =>
        /[你我]/.test(line) && !/用户|对方|[他她]|TA/.test(line) && line.length > 5 && line.length < 50,
    )

/** A plan whose time has come and of which the user hasn't told yet. */
const duePlan = ({ facts, lines, now }: Scene, book: Phrasebook) =>
  facts.find(
    ({ kind, value, at, due }) =>
      kind === 'plan' &&
      due !== null &&
      due <= now &&
      now - due < 3 * DAY_MS &&
      !book.hasNamed(value, due) &&
      !lines.some(
        (line) => line.role === 'user' && line.at > at / 1000 + HOUR_MS && shareWords(value, line.content),
      ),
  )

/** Something that the user told some time ago and hasn't been asked about since. */
export function recall(scene: Scene, { manner }: Talker, book: Phrasebook): string | undefined {
  const { facts, now, character } = scene
  const { replies } = manner
  const past = duePlan(scene, book)
  if (past) return book.say(replies.recallPlan, { x: past.value })

  const old = facts.find(
    ({ kind, value, at }) =>
      (kind === 'likes' || kind === 'pet') &&
      now - at / 1000 > 6 * HOUR_MS &&
      !book.hasNamed(petName(value), now - 2 * DAY_MS),
  )
  if (old)
    return book.say(old.kind === 'pet' ? replies.recallPet : replies.recallLikes, { x: petName(old.value) })

  const memory = book.pick(book.fresh(speakable(character.memory)))
  const openings = book.fresh(replies.recallMemory.split('\n').filter(Boolean))
  return memory && openings.length ? book.say(openings, { x: memory }) : undefined
}

/** "猫叫豆包" is called 豆包. */
export const petName = (pet: string) => /(?:叫|是)(.+)$/.exec(pet)?.[1] ?? pet

/** A small thing from the character's own day: first what really happened in its life today, then what happens any day. */
export function moment(scene: Scene, { manner, life }: Talker, book: Phrasebook): string | undefined {
  const today = book.remark(scene.today?.events ?? [])
  if (today) return today
  const any = book.fresh(life?.moments ?? manner.replies.moment.split('\n').filter(Boolean))
  return any.length ? book.say(any) : undefined
}

/** The chance that a character sends a picture unprompted, by image mode. */
const shows = { active: 0.3, occasional: 0.15, passive: 0, off: 0 }

/** A new subject for when the conversation has stalled. */
export function newSubject(
  scene: Scene,
  talker: Talker,
  { story }: Situation,
  book: Phrasebook,
): string | undefined {
  const { replies, openers } = talker.manner
  const time = new Date(scene.now).getHours()
  if (time < 5 && book.fresh(replies.late.split('\n').filter(Boolean)).length) return book.say(replies.late)
  if (duePlan(scene, book)) return recall(scene, talker, book)
  if (story?.nextPart && !story.isRecent && book.chance(0.5))
    return `${book.say(replies.resume)}\n${story.nextPart.replaceAll('|', '\n')}`

  const shown = book.chance(shows[scene.character.imageSharing]) ? photo(scene, talker, book) : undefined
  if (shown) return shown
  const questions = book.mayAsk ? book.fresh(openers.map(({ ask }) => ask)) : []
  if (questions.length && book.chance(0.3)) return book.say(questions)
  const hasOffered = replies.offerStory
    .split('\n')
    .some((line) => line && book.lastSaid(line.split('|')[0] ?? '') < 25)
  const mayOffer = book.mayAsk && !hasOffered && beginStory(talker, book) !== undefined
  if (mayOffer && book.chance(0.4)) return book.say(replies.offerStory)
  return (
    moment(scene, talker, book) ??
    recall(scene, talker, book) ??
    (questions.length ? book.say(questions) : undefined)
  )
}
