import * as v from 'valibot'
import { listUpTo, words } from '../../engines/answerSchemas.ts'
import { engines, ignoreModelFailure } from '../../engines/engines.ts'
import { seededRandom } from '../../random.ts'
import { scheduler } from '../../scheduler.ts'
import type { Service } from '../../service.ts'
import type { Life } from '../../simulation/lifeState.ts'
import { liveDay } from '../../simulation/liveDay.ts'
import { withDayWording, withWorld } from '../../simulation/wordings.ts'
import { characters } from '../../store/characters/characters.ts'
import { type LifeDraft, lifeDrafts, WORLD } from '../../store/life/lifeDrafts.ts'
import { lives } from '../../store/life/lives.ts'
import { dayPrompt, voicePrompt, worldPrompt } from './prompts.ts'

const CHECK_MS = 2000

const Name = words(40)
const Line = words(300)
/** "8:30" and "08:30-09:00" both become "08:30", which sorts. */
const Time = v.pipe(
  v.string(),
  v.transform((text) => /\d{1,2}[:：]\d\d/.exec(text)?.[0].replace('：', ':').padStart(5, '0') ?? text),
  v.regex(/^[0-2]\d:[0-5]\d$/, '时间要写成 08:30'),
)
const Schedule = listUpTo(16, v.object({ time: Time, activity: Line }))

const World = v.object({
  home: v.object({
    city: Name,
    district: Name,
    name: Name,
    housing: Name,
    description: Line,
    neighbors: Line,
  }),
  job: v.object({ company: Name, position: Name, industry: Name }),
  friends: listUpTo(8, v.object({ name: Name, emoji: v.fallback(words(16), '🙂'), relationship: Name })),
  weekday: Schedule,
  weekend: Schedule,
  goal: v.object({ description: Line, steps: listUpTo(8, Line) }),
})
const Day = v.object({
  diary: words(2000),
  dream: v.fallback(v.nullish(words(600)), null),
  letter: v.fallback(v.nullish(v.object({ title: Name, content: words(2000) })), null),
})

/**
 * Days are simulated inside a transaction, where a model can't be awaited. These jobs have the model rewrite the result
 * afterwards; if it fails, the built-in wording stays.
 */
export function scheduleLifeWording(service: Service) {
  const { store } = service
  const drafts = store.use(lifeDrafts)
  const rows = store.use(lives)
  const models = engines(service)

  function read({ account, key }: LifeDraft): Life | undefined {
    const row = rows.find(account, key)
    return row && JSON.parse(row.state)
  }

  /** Applies `change` to the life as it is now, which may have moved on while the model wrote. */
  function settle(draft: LifeDraft, signal: AbortSignal, change: (life: Life) => Life) {
    if (signal.aborted) return // The service is stopping; the draft waits for its next start
    store.transaction(() => {
      const row = drafts.remove(draft) && rows.find(draft.account, draft.key)
      if (row) rows.save(draft.account, { ...row, state: JSON.stringify(change(JSON.parse(row.state))) })
    })
  }

  function ask<Answer>(
    schema: v.GenericSchema<unknown, Answer>,
    { account, key }: LifeDraft,
    life: Life,
    request: { purpose: string; prompt: string; signal: AbortSignal },
  ) {
    const character = store.use(characters).findCharacter(account, key)
    const messages = [
      { role: 'system' as const, content: voicePrompt(life, character) },
      { role: 'user' as const, content: request.prompt },
    ]
    return models
      .json(schema, { account, purpose: request.purpose, signal: request.signal, messages })
      .catch(ignoreModelFailure)
  }

  async function askForDay(draft: LifeDraft, life: Life, day: string, signal: AbortSignal) {
    const wording = await ask(Day, draft, life, { purpose: 'life-day', prompt: dayPrompt(life, day), signal })
    return (current: Life) => (wording ? withDayWording(current, day, wording) : current)
  }

  /** The first day is simulated only now, since its events name the world's places and people. */
  async function wordWorld(draft: LifeDraft, life: Life, signal: AbortSignal) {
    const world = await ask(World, draft, life, { purpose: 'life-world', prompt: worldPrompt(life), signal })
    const day = life.startedOn
    const random = seededRandom(`${draft.account}/${draft.key}/${day}`)
    const begun = liveDay(world ? withWorld(life, world) : life, day, false, random)
    const reword = await askForDay(draft, begun, day, signal)
    return () => reword(begun)
  }

  async function word(draft: LifeDraft, signal: AbortSignal) {
    try {
      const life = signal.aborted ? undefined : read(draft)
      if (!life) return
      const change = await (draft.subject === WORLD
        ? wordWorld(draft, life, signal)
        : askForDay(draft, life, draft.subject, signal))
      settle(draft, signal, change)
    } catch (failure) {
      if (signal.aborted) return
      // Left in place, the draft would keep its life generating and call the model at every tick
      drafts.remove(draft)
      scheduler(service).report('life wording', failure)
    }
  }

  // Two jobs, so that a user who waits for a new world doesn't wait for other lives' diaries
  scheduler(service).everyInQueues('life worlds', CHECK_MS, {
    due: () => drafts.all().filter(({ subject }) => subject === WORLD),
    queueOf: ({ characterId }) => characterId,
    work: word,
  })
  scheduler(service).everyInQueues('life days', CHECK_MS, {
    due: () => drafts.all().filter(({ subject }) => subject !== WORLD),
    queueOf: ({ account }) => account,
    work: word,
  })
}
