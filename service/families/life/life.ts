/*
 * Answers the HTTP requests about simulated lives by turning them into calls of one lifeKeeper. A
 * handler takes the account from the login and the character's id from the path, checks the body
 * where there is one, and shapes what the keeper returns into the reply. Starting a life also goes
 * through paidWork, because it costs credits. Building the routes registers the background wording
 * of lives as well. The order of registration matters: the tick stands before the login guard, the
 * other life routes after it.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { MAY_BE_MISSING } from '../../../contract/characters/life.ts'
import { TOO_FEW_CREDITS } from '../../../contract/money/moneyReplies.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { refuseDeleted } from '../../guards/deletedCharacter.ts'
import { readBytes } from '../../guards/requestBody.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { characters } from '../../store/characters/characters.ts'
import { sendFile } from '../sendFile.ts'
import { lifeKeeper } from './keeper.ts'
import { lifeAsText } from './lifeAsText.ts'
import { mergedProfile } from './profile.ts'
import { scheduleLifeWording } from './wording.ts'

/** The client copies the profile from all kinds of records, so a field may have any type; two are read as strings. */
const Text = v.fallback(v.optional(v.string()), undefined)
/**
 * Members other than these two pass through unchecked, so later code can't rely on their types. A
 * missing meta and null are both accepted.
 */
const Enable = v.object({ meta: v.nullish(v.looseObject({ name: Text, identity: Text })) })
const Choice = v.object({ choice: v.pipe(v.string(), v.minLength(1)) })
/** The event as the page shows it: by now another may have come, which the user hasn't seen. */
const Cancelled = v.object({ title: v.optional(v.string()) })

/** A page that is out of date must not resume, and pay for, what is paused already: it names the state it wants. */
const Pause = v.object({ paused: v.optional(v.boolean()) })
/**
 * Without an id, all letters are meant.
 */
const LetterRead = v.object({ id: v.optional(v.string()) })

/**
 * Goes out with 404 where a life is required, and with 200 where the page asks before it knows of
 * one.
 */
const noLife = { success: false, error: '还没有开启生活' }

/** The paths below /api/agent/: the simulated lives, and how close a character feels to the user. */
export function life(service: Service) {
  const keeper = lifeKeeper(service)
  const money = paidWork(service)
  const known = service.store.use(characters)
  scheduleLifeWording(service)
  // The type promises an account, which holds only behind loggedIn.
  const routes = new Hono<{ Variables: { account: number } }>()

  // The client sends it at every start, also before anybody has logged in
  routes.post('/life/light-tick', (c) => {
    // The cast brings back the case that the type hides: nobody is logged in. The tick then does
    // nothing but still reports success.
    const account = c.get('account') as number | undefined
    if (account !== undefined) keeper.tick(account)
    return c.json({ success: true })
  })

  // Hono runs handlers in the order of their registration. If the tick stood below this line, it
  // would be refused with 401 before login.
  routes.use('/life/*', loggedIn)
  // This path doesn't start with /life/, so the guard above misses it and it needs its own.
  routes.get('/:id/relationship', loggedIn, (c) =>
    c.json(keeper.relationship(c.get('account'), c.req.param('id'))),
  )

  routes.get('/life/:id', (c) => {
    const account = c.get('account')
    const id = c.req.param('id')
    // Asked first, so that a life whose world is still being worded isn't shown half-made.
    if (keeper.isGenerating(account, id)) return c.json({ success: true, generating: true })
    const record = keeper.record(account, id)
    if (record) return c.json({ success: true, life: record, generating: false })
    return c.json(noLife, c.req.header(MAY_BE_MISSING) ? 200 : 404)
  })
  routes.post('/life/:id/enable', async (c) => {
    const account = c.get('account')
    const id = c.req.param('id')
    const body = await checkedBody(c, Enable)
    // Nobody could find a deleted character's life again to switch it off
    refuseDeleted(service, account, id)
    // Members that the client sent win; empty ones are filled from the stored character.
    const profile = mergedProfile(body.meta, known.findCharacter(account, id))
    return money.once(c, () => {
      // A blank name falls back to the id as a missing one does, which is why || stands here and
      // not ??.
      const outcome = keeper.enable(account, id, profile.name?.trim() || id, profile)
      if (outcome === 'too-few-credits') return c.json({ success: false, error: TOO_FEW_CREDITS }, 402)
      if (outcome === 'already-enabled') return { success: false, error: '生活已开启' }
      // Can be known only after enable, which decides whether a model will word the world first.
      if (keeper.isGenerating(account, id)) return { success: true, status: 'generating' }
      // Read after the payment, so a balance of 500 is reported as 468.
      return { success: true, life: keeper.record(account, id), credits: money.balance(account) }
    })
  })
  routes.post('/life/:id/toggle-pause', async (c) => {
    const account = c.get('account')
    const id = c.req.param('id')
    // The body is optional, and an empty one is no valid JSON, so it mustn't reach checkedBody.
    // Without a wanted state the keeper switches to the opposite one.
    const hasBody = (await readBytes(c))?.length !== 0
    const { paused } = hasBody ? await checkedBody(c, Pause) : {}
    if (!keeper.pause(account, id, paused)) return c.json(noLife, 404)
    // Read again after the change, since resuming can fail for lack of credits. The reply then
    // tells the true state and not the wanted one.
    const record = keeper.record(account, id)
    return c.json({ success: true, life_paused: record?.life_paused, life: record })
  })
  routes.post('/life/:id/disable', (c) =>
    keeper.disable(c.get('account'), c.req.param('id')) ? c.json({ success: true }) : c.json(noLife, 404),
  )

  /** A list of a life. The page asks for all of them before it knows of a life, so a missing one is no HTTP error. */
  const list = (
    path: string,
    tell: (found: NonNullable<ReturnType<typeof keeper.open>>['life']) => Record<string, unknown>,
  ) =>
    routes.get(`/life/:id/${path}`, (c) => {
      const found = keeper.open(c.get('account'), c.req.param('id') ?? '')
      // Only tell differs between the lists; its result is spread beside success, so it must not
      // return a member of that name.
      return found ? c.json({ success: true, ...tell(found.life) }) : c.json(noLife)
    })

  // Lists are stored oldest first and shown newest first. toReversed makes a copy, so the stored
  // order stays as it is.
  list('dreams', ({ dreams }) => ({ dreams: dreams.toReversed() }))
  list('memories', ({ memories }) => ({ memories: memories.toReversed() }))
  list('timeline', ({ timeline }) => ({ timeline: timeline.toReversed() }))
  // Locked pages are still sent with date, weather and mood, but their content is emptied here on
  // the server and not merely hidden by the page.
  list('diary', ({ diary, diaryUnlocked }) => ({
    unlocked: diaryUnlocked,
    diary: diary
      .toReversed()
      .map((page) => ({ ...page, content: diaryUnlocked ? page.content : '', locked: !diaryUnlocked })),
  }))
  list('letters', ({ letters }) => ({
    letters: letters.toReversed(),
    unread: letters.filter(({ read }) => !read).length,
  }))
  // The decision under way doubles as the storyline, which is empty when there is none.
  list('goal', ({ goal, goalAchieved, turning }) => ({
    goal,
    goal_achieved: goalAchieved,
    storyline: turning ? [{ day: turning.days_left ?? 1, event: turning.title }] : [],
  }))

  routes.get('/life/:id/achievements', (c) => {
    const found = keeper.achievements(c.get('account'), c.req.param('id'))
    return found ? c.json({ success: true, ...found }) : c.json(noLife)
  })
  // A missing life gives success: false and no error status; the same goes for reading letters.
  routes.post('/life/:id/achievements/clear-new', (c) =>
    c.json({ success: keeper.acknowledge(c.get('account'), c.req.param('id')) ?? false }),
  )
  routes.post('/life/:id/letters/read', async (c) => {
    const hasBody = (await readBytes(c))?.length !== 0
    const letter = hasBody ? (await checkedBody(c, LetterRead)).id : undefined
    return c.json({ success: keeper.readLetter(c.get('account'), c.req.param('id'), letter) ?? false })
  })

  // No life and no open event look alike to the page: both come with success.
  routes.get('/life/:id/big-events', (c) =>
    c.json({ success: true, pending: keeper.pendingEvent(c.get('account'), c.req.param('id')) }),
  )
  routes.post('/life/:id/big-events/choose', async (c) => {
    const body = await checkedBody(c, Choice)
    const outcome = keeper.choose(c.get('account'), c.req.param('id'), body.choice)
    // Compared with undefined and not for truth, so that an empty outcome would still count as a
    // choice made.
    return outcome === undefined
      ? c.json({ success: false, error: '这件事已经过去了' }, 409)
      : c.json({ success: true, event: { outcome } })
  })
  routes.post('/life/:id/big-events/cancel', async (c) => {
    const hasBody = (await readBytes(c))?.length !== 0
    // Without a title, whatever event is open is cancelled. With one, it has to be the event that
    // the user saw.
    const { title } = hasBody ? await checkedBody(c, Cancelled) : {}
    return keeper.cancelEvent(c.get('account'), c.req.param('id'), title)
      ? c.json({ success: true })
      : c.json({ success: false, error: '没有正在进行的事' }, 409)
  })

  routes.post('/life/:id/diary/ask', (c) => {
    const answer = keeper.askDiary(c.get('account'), c.req.param('id'))
    return answer ? c.json({ success: true, ...answer }) : c.json(noLife)
  })
  // Reports success also when the character has no life, so a chat can ping without asking first.
  routes.post('/life/:id/chat-ping', (c) => {
    keeper.chatted(c.get('account'), c.req.param('id'))
    return c.json({ success: true })
  })

  routes.get('/life/:id/export', (c) => {
    const found = keeper.open(c.get('account'), c.req.param('id'))
    // Here a missing life is a real 404, unlike in the lists: there is no file to send.
    if (!found) return c.json(noLife, 404)
    return sendFile(c, 'life.txt', `${found.life.name}的生活.txt`, lifeAsText(found.life))
  })
  return routes
}
