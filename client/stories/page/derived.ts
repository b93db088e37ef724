// What the screens show of a story's state.

import { oneOf } from '../../../contract/fields.ts'
import {
  type NarrationLength,
  narrationLengths,
  propKeys,
  type StoryFinale,
  type StoryRecord,
  type StoryState,
  type StorySummary,
  storyProps,
  type Verdict,
  verdicts,
} from '../../../contract/play/story.ts'
import { emptyText } from '../../kit/failedLoads.ts'
import { clamp } from '../../kit/numbers.ts'

/**
 * At or below this, strength and composure count as low.
 */
const LOW = 30
const within = (value: number, most: number) => clamp(value, 0, most)

/**
 * Clamps the stored numbers first, so that words, marks and notes rest on the same values: an hp
 * of 120 is shown as 100.
 */
export function vitalsOf(state: Pick<StoryState, 'stats' | 'insight'>) {
  const hp = within(state.stats.hp, 100)
  const mind = within(state.stats.mind, 100)
  const insight = within(state.insight, 5)
  // Several can hold at once: a mind of 0 gives both the low note and the blank-mind note. With
  // none, the fixed sentence is shown.
  const notes = [
    hp <= LOW && '体伤：心神回得慢，动作更吃力',
    mind <= LOW && '心慌：体力回得慢，判定更容易失手',
    mind <= 0 && '失神：这一章很难再看得更透',
    insight <= 1 && '眼蒙：只看得见明面上的东西',
    insight >= 3 && '眼透：能看见更多，但看破要付心神',
  ]
  return {
    strength: { value: hp, isLow: hp <= LOW, word: hp <= LOW ? '伤' : hp <= 60 ? '疲' : '稳' },
    composure: {
      value: mind,
      isLow: mind <= LOW,
      word: mind <= 0 ? '失神' : mind <= LOW ? '慌' : mind <= 70 ? '紧' : '静',
    },
    insight: { value: insight, isLow: insight <= 1, word: insight <= 1 ? '蒙' : insight <= 3 ? '明' : '透' },
    causalNote: notes.filter(Boolean).join('；') || '三样都还稳，判断没有额外偏差',
  }
}

/**
 * A flag counts as settled unless its value is false or null, so 0 and an empty text count too.
 * The last eight in the object's own order are kept.
 */
export const settledFlags = ({ progress }: StoryRecord) =>
  Object.entries(progress?.flags ?? {})
    .filter(([, value]) => value !== false && value !== null)
    .map(([name]) => name)
    .slice(-8)

/**
 * The level is a display step, not the stored value: 2 or more becomes 3, 1 becomes 2, 0 becomes
 * 1, and -2 becomes -3.
 */
function standingOf(value: number): [label: string, level: number] {
  if (value >= 2) return ['信任', 3]
  if (value === 1) return ['亲近', 2]
  if (value === 0) return ['中性', 1]
  return value === -1 ? ['戒备', -1] : ['敌意', -3]
}

export function relationsOf({ relations, mood }: Pick<StoryState, 'relations' | 'mood'>) {
  const rows = Object.entries(relations).map(([name, value]) => {
    const [label, level] = standingOf(value)
    // The mood follows the label unless it is empty or the same word, so a value of 1 with mood 亲近
    // shows 亲近 once.
    return { name, level, text: mood[name] && mood[name] !== label ? `${label}·${mood[name]}` : label }
  })
  // Level 2 is reached from a stored value of 1, so one close person is enough for this note.
  const note = rows.some(({ level }) => level >= 2)
    ? '「亲近」以上的人，会多说半句没说出口的话'
    : '还不是「亲近」——处久了、帮过忙，才听得见 Ta 心里那半句'
  return { rows, note }
}

export const downNote = ({ fall_rule }: StoryRecord) =>
  fall_rule === 'chapter'
    ? '你倒下了。这一卷的规则：本章走过的节点都免费回。'
    : '你倒下了。得先站起来才能继续走。'

/**
 * Chapters count from 1 and the plan from 0. A chapter of 0 or none falls back to the state's
 * chapter, then to 1; past the plan's end the result is undefined, which the callers turn into an
 * empty list.
 */
const planOf = (story: StoryRecord) =>
  story.chapter_plan[Math.max(0, (story.chapter || story.state?.chapter || 1) - 1)]

export function knownFacts(story: StoryRecord) {
  const known = story.state?.facts_known ?? []
  // A fact may be recorded as known by its id or by its text, so both are tried.
  return (planOf(story)?.facts ?? [])
    .filter(({ id, text }) => text && (known.includes(id) || known.includes(text)))
    .map(({ text }) => text)
    .slice(0, 6)
}

export const placesToGo = (story: StoryRecord) =>
  (planOf(story)?.locations ?? [])
    .map((place) => place.trim())
    .filter(Boolean)
    .slice(0, 3)

export const castNames = ({ cast }: StoryRecord) => cast.map(({ name }) => name).filter(Boolean)

export const heldProps = (state?: StoryState | null) =>
  Object.entries(state?.props ?? {}).flatMap(([stored, count]) => {
    // Stored names outside propKeys are skipped, as are props with none left.
    const key = oneOf(stored, propKeys)
    if (!key || count <= 0) return []
    const { mark, name, armedBy } = storyProps[key]
    // Armed means that the state field named by armedBy is truthy; a prop without armedBy is never
    // armed.
    return [{ key, count, mark, name, isArmed: Boolean(armedBy && state?.[armedBy]) }]
  })

export const hasPlayerTurn = (story?: StoryRecord) =>
  story?.turns.some(({ role }) => role === 'user') ?? false

const lengthLabels: Record<NarrationLength, string> = { short: '短', normal: '正常', long: '长' }
export const lengthLabel = (story?: StoryRecord) =>
  lengthLabels[oneOf(story?.narration_len, narrationLengths) ?? 'normal']

export function chapterSpine(story: StoryRecord) {
  const current = story.chapter || 1
  const isFinished = story.state?.finished || story.status === 'finished'
  // At least as long as the current chapter: chapter 7 with 5 planned gives 7 places. An empty
  // plan counts as 5.
  return Array.from({ length: Math.max(current, story.chapter_plan.length || 5) }, (_entry, place) => {
    const ch = place + 1
    const status = ch < current || isFinished ? 'done' : ch === current ? 'now' : 'next'
    // A done chapter takes its title from the chronicle, the current one from the state; both fall
    // back to the plan. A coming chapter's title stays empty so as not to give it away.
    const own =
      status === 'done' ? story.chronicle.find((entry) => entry.ch === ch)?.title : story.state?.chapter_title
    return {
      ch,
      status,
      title: status === 'next' ? '' : own || story.chapter_plan[place]?.title || '',
    } as const
  })
}

/**
 * A stored key wins. Otherwise bad is tested first: good 2 and bad 2 gives bad, good 3 and bad 2
 * gives good, good 1 and bad 0 gives neutral, and an hp of 20 or less is bad whatever the counts.
 */
function endingGuess({ ending_key, verdicts: { good, bad }, hp }: StoryFinale): Verdict {
  if (ending_key) return ending_key
  if (bad >= Math.max(2, good) || hp <= 20) return 'bad'
  return good >= 2 && good > bad ? 'good' : 'neutral'
}

const defaultFates: Record<Verdict, { title: string; hint: string }> = {
  good: { title: '体面', hint: '走到体面，带着一点余味离开' },
  neutral: { title: '带代价', hint: '过去了，但留下了代价' },
  bad: { title: '勉强', hint: '勉强过去，留下遗憾' },
}

export const fateSlots = ({ finale, ending_plan, progress }: StoryRecord) =>
  verdicts.map((key, place) => {
    const plan = ending_plan.find((entry) => entry.key === key)
    const isReached = finale !== undefined && endingGuess(finale) === key
    // Without progress all required flags count as missing.
    const missing = (plan?.requires ?? []).filter((flag) => !progress?.flags[flag])
    // A reached ending shows its own hint even when flags are missing.
    const hint =
      !isReached && missing.length > 0
        ? `需先：${missing.join('、')}`
        : plan?.hint.trim() || defaultFates[key].hint
    return {
      key,
      index: place + 1,
      title: plan?.title.trim() || defaultFates[key].title,
      isReached,
      missing,
      hint,
    }
  })

/**
 * The first story is taken as the last one read, so the order given matters.
 */
export function shelfLine(stories: Pick<StorySummary, 'title' | 'chapter'>[]) {
  const [latest] = stories
  if (!latest) return emptyText('书架还空着 · 去广场挑一本，或自己写一本')
  // Volumes with the same trimmed title are one book: titles A, A and an empty one make 2 books in
  // 3 volumes.
  const books = new Set(stories.map(({ title }) => title.trim() || '未命名故事')).size
  return `共 ${books} 本 · ${stories.length} 册 · 上次读《${latest.title}》第 ${latest.chapter} 章`
}
