// Playing a turn, and the ways back: rewrite, undo and checkpoints.
import { randomUUID } from 'node:crypto'
import { Hono } from 'hono'
import * as v from 'valibot'
import { storyPrices } from '../../../contract/money/prices.ts'
import {
  type StoryCheckpoint,
  type StoryStreamEvent,
  type StoryTurnRequest,
  storyProps,
} from '../../../contract/play/story.ts'
import { sendDataLines } from '../../dataLines.ts'
import { engines } from '../../engines/engines.ts'
import { lastFitting, promptRoomOf, tokensIn } from '../../engines/window.ts'
import { type AuthEnv, loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { trimmedUpTo } from '../../guards/schemas.ts'
import { paidWork } from '../../money/paidWork.ts'
import { seededRandom } from '../../random.ts'
import type { Service } from '../../service.ts'
import { type Checkpoint, stories } from '../../store/stories/stories.ts'
import type { StoryBook } from '../../store/stories/storyBook.ts'
import { addProp, countOf, namesOf } from './book.ts'
import { helpFor } from './distress.ts'
import { narrate } from './narrate.ts'
import { turnPrompt } from './prompts.ts'
import { beginRoomTurn, finishRoomTurn, objectionInRoom } from './roomRules.ts'
import { beingWritten, rewind, storyShelf } from './shelf.ts'
import { Turn } from './turn.ts'
import { beginTurn, finishTurn } from './turnRules.ts'

/** How many entries of the transcript the model is shown. */
const REMEMBERED = 40
/** The world, its people and the rules need the rest of the prompt. */
const HISTORY_SHARE = 0.4

const flag = v.optional(v.boolean(), false)
const Card = v.nullish(v.object({ name: trimmedUpTo(24), text: v.pipe(trimmedUpTo(300), v.nonEmpty()) }))
/**
 * turn_count, turn_id and attach say which state the client was looking at; the stream route
 * compares them with the book.
 */
const TurnBody = v.object({
  message: v.optional(trimmedUpTo(2000), ''),
  reuse_last_user: flag,
  director: flag,
  pitch_pick: flag,
  reveal: flag,
  guide: v.optional(trimmedUpTo(300)),
  direct: v.optional(trimmedUpTo(300)),
  whisper: Card,
  plant: Card,
  turn_count: v.optional(v.number()),
  turn_id: v.optional(v.string()),
  attach: v.optional(v.string()),
})
/**
 * Checkpoint ids go out as strings, so they are turned back into numbers for the strict comparison
 * in restore. Text that is no number becomes NaN, matches nothing and ends in the 404.
 */
const Restore = v.object({ checkpoint_id: v.pipe(v.union([v.string(), v.number()]), v.transform(Number)) })

function objectionTo(book: StoryBook, request: StoryTurnRequest) {
  const { state, god } = book.play
  // Tested before the fall, so that a finished story never advises buying a candle.
  if (state.finished) return '这一卷已经走完了'
  if (state.dead) return '你已经倒下了，先回档或者买一支续命烛'
  return god && objectionInRoom(book, god, request)
}

/**
 * While the player is alive, going back to a chapter's start is free. After a fall, only the fall rule "chapter" makes
 * it free.
 */
function isFree({ play: { state }, fall_rule }: StoryBook, checkpoint: Checkpoint) {
  // After a fall in chapter 2 under the rule "chapter", each checkpoint of chapter 2 is free, not
  // just its first, and one from chapter 1 costs a sand.
  return state.dead
    ? fall_rule === 'chapter' && checkpoint.play.state.chapter === state.chapter
    : checkpoint.opensChapter
}

function listed(book: StoryBook, checkpoint: Checkpoint): StoryCheckpoint {
  const { state, tally } = checkpoint.play
  // A checkpoint holds the play from before its turn: 4 turns counted there read as "before turn
  // 5". Rooms have no chapter in the label.
  return {
    id: String(checkpoint.id),
    label: `${book.play.god ? '' : `第 ${state.chapter} 章 · `}第 ${tally.turns + 1} 轮之前`,
    free: isFree(book, checkpoint),
    scene: state.scene,
    goal: state.goal,
  }
}

export function storyTurns(service: Service) {
  const { store } = service
  const stored = store.use(stories)
  const shelf = storyShelf(service)
  const pay = paidWork(service)
  // Holds the ids of books whose turn is being written. It comes from the store, so other code
  // using beingWritten sees the same set.
  const writing = store.use(beingWritten)
  const routes = new Hono<AuthEnv>()

  // Turns played without a message are passed over, so an undo after one goes back to before the
  // last message and removes both.
  const beforeLastAction = (book: StoryBook) => stored.checkpoints(book.id).findLast(({ message }) => message)

  /**
   * Takes the last turn back in memory, with the props it used. When the player's last message never arrived here,
   * there is nothing to take back, and it is played as a new turn.
   */
  function takeBackForRewrite(book: StoryBook, request: StoryTurnRequest) {
    const last = book.play.god ? undefined : beforeLastAction(book)
    if (!last && !request.message) throw new Refusal(400, '还没有可以重写的一轮')
    // A different message is one the book never received, so nothing is taken back and it is
    // played as new.
    if (!last || (request.message && request.message !== last.message)) return
    request.message = last.message
    rewind(book, last)
    // Going back does not return props by itself, so what the discarded turn used is added again.
    // Spending also switched it off, so it is armed again and the rewrite meets the same
    // conditions.
    for (const prop of last.spent) {
      const { armedBy } = storyProps[prop]
      addProp(book.play.state, prop, 1)
      if (armedBy) book.play.state[armedBy] = true
    }
    // Where the transcript is to be cut. The bare return above leaves it undefined, which the
    // caller reads as a new turn.
    return last.position
  }

  routes.post('/:id/stream', loggedIn, async (c) => {
    const request: StoryTurnRequest = await checkedBody(c, TurnBody)
    const account = c.get('account')
    const book = shelf.readToChange(c)
    // Read before a rewrite can rewind the play, so these describe the book as the client should
    // know it.
    const { choices, rounds, turnId = '' } = book.play
    const { attach = '' } = book.play.state
    // A field the client leaves out counts as matching. A sent count of 4 against 5 rounds makes
    // the request outdated.
    const isOutdated =
      (request.turn_count ?? rounds) !== rounds ||
      (request.turn_id ?? turnId) !== turnId ||
      (request.attach ?? attach) !== attach
    // A fallen player can't get out of it by rewriting; the request goes on to the refusal in
    // objectionTo.
    const cutAt =
      request.reuse_last_user && !isOutdated && !book.play.state.dead
        ? takeBackForRewrite(book, request)
        : undefined

    // Comes before the two refusals below, so a message that calls for help is answered even if
    // the page is outdated or the story is over.
    const help = helpFor(book, request)
    if (help)
      // Nothing is charged, stored or sent to the model. Sent as a notice, since narration would make the client show a
      // price.
      return sendDataLines<StoryStreamEvent>(c, async (send) => {
        send({ type: 'vitals', text: help })
        // The same choices again, so the player can carry on from where they were.
        send({ type: 'choices', items: choices })
      })

    if (isOutdated) throw new Refusal(409, '这个故事在别处有了变化，看看现在到哪了再走')
    const objection = objectionTo(book, request)
    if (objection) throw new Refusal(400, objection)

    // The length of transcript to keep: up to the replaced turn in a rewrite, otherwise the whole.
    const end = cutAt ?? stored.lengthOf(book.id)
    // A deep copy, because the turn edits book.play directly. Taken after a rewrite has returned
    // its props, it becomes the checkpoint to go back to.
    const before = structuredClone(book.play)
    // The roll is seeded by the turn, so that a rewrite or an undo can't reroll it
    const random = seededRandom(`${book.id} ${book.play.rounds}`)

    // Changes only the book in memory and sends events while the text is written. The writes to
    // the store are in the function it returns, so a turn that throws midway has stored nothing.
    async function play(send: (event: StoryStreamEvent) => void, signal: AbortSignal) {
      const turn = new Turn(book, request, random, send)
      const { god } = book.play
      writing.add(book.id)
      try {
        // Raised after the random seed was built from the old value. A new turnId goes with it,
        // which makes pages showing the earlier state outdated.
        book.play.rounds++
        book.play.turnId = randomUUID()
        if (god) beginRoomTurn(turn, god)
        else beginTurn(turn)
        const window = promptRoomOf(engines(service).contextLength(account))
        const told = stored.turns(book.id, end - REMEMBERED, end)
        // Keeps the newest entries that fit: with room for 10000 tokens, history gets 4000.
        const history = lastFitting(told, window * HISTORY_SHARE, ({ text }) => tokensIn(text))
        // In a rewrite the old turn is still stored, with the player's message at end and the
        // answer after it, hence the + 1.
        turn.replaced = stored.turns(book.id, end + 1)
        const prompt = turnPrompt(turn, history)
        const outcome = await narrate(service, account, turn, prompt, signal)
        if (god) finishRoomTurn(turn, god, outcome)
        else finishTurn(turn, outcome, service.now())
      } finally {
        // In finally, so that a failed or aborted turn doesn't leave the book marked as being
        // written.
        writing.delete(book.id)
      }
      return () => {
        // The cut goes first, or a rewrite would be appended after the answer it replaces.
        stored.cut(book.id, end)
        stored.addCheckpoint(book.id, {
          play: before,
          names: namesOf(book),
          message: request.message,
          spent: turn.spent,
        })
        stored.append(book.id, turn.entries)
        stored.save(account, book, service.now())
      }
    }

    const bill = { price: storyPrices.turn, category: 'game', note: '故事 · 一轮', role: book.title } as const
    // Only story text counts as a reply; check results, notices and choices do not.
    return pay.stream<StoryStreamEvent>(c, bill, play, {
      failureEvent: (message) => ({ type: 'error', message }),
      isReply: ({ type }) => type === 'narration' || type === 'line',
    })
  })

  function goBack(book: StoryBook, checkpoint: Checkpoint, burnsSand: boolean) {
    // The stock is checked before anything is changed, so a player without sand is refused with
    // the story as it was.
    if (burnsSand) {
      if (countOf(book.play.state, 'sand') === 0) throw new Refusal(400, '没有时光砂了，先去保命工具里换一颗')
      addProp(book.play.state, 'sand', -1)
    }
    rewind(book, checkpoint)
    // The rewind changes the book and the cut its transcript; without both, the text would run
    // ahead of the state.
    stored.cut(book.id, checkpoint.position)
    return { story: shelf.whole(book) }
  }

  routes.post('/:id/undo', loggedIn, (c) =>
    pay.once(c, () =>
      shelf.change(c, (book) => {
        const last = book.play.god ? undefined : beforeLastAction(book)
        if (!last) throw new Refusal(400, '还没有可以撤回的一轮')
        // While alive, undo is free even in the middle of a chapter, unlike restore. After a fall
        // it costs a sand unless the fall rule makes this checkpoint free.
        return goBack(book, last, book.play.state.dead && !isFree(book, last))
      }),
    ),
  )

  routes.get('/:id/checkpoints', loggedIn, (c) => {
    const book = shelf.read(c)
    return c.json({ items: stored.checkpoints(book.id).map((checkpoint) => listed(book, checkpoint)) })
  })

  routes.post('/:id/restore', loggedIn, async (c) => {
    const { checkpoint_id } = await checkedBody(c, Restore)
    return pay.once(c, () =>
      shelf.change(c, (book) => {
        // Searched among this book's own checkpoints, so the id of another story's checkpoint is
        // not found.
        const checkpoint = stored.checkpoints(book.id).find(({ id }) => id === checkpoint_id)
        if (!checkpoint) throw new Refusal(404, '没有这个节点')
        // Priced by the same isFree that fills the free mark in the list, judged again on the book
        // as it is now.
        return goBack(book, checkpoint, !isFree(book, checkpoint))
      }),
    )
  })

  return routes
}
