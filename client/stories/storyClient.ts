// The story service. No write is repeated by itself: the player repeats the action.
import { fieldsOf, listOf, optionalText, recordOf } from '../../contract/fields.ts'
import { creditsBalanceOf } from '../../contract/money/moneyReplies.ts'
import type {
  Memento,
  NarrationLength,
  StoryProp,
  StoryRecord,
  StoryTurnRequest,
} from '../../contract/play/story.ts'
import { Refusal } from '../shell/requests/replies.ts'
import { at, checked, slow } from '../shell/requests/requestTable.ts'
import { send } from '../shell/requests/send.ts'
import { forgetUnanswered } from '../shell/requests/writeKeys.ts'
import {
  checkpointOf,
  collectionOf,
  godOf,
  mementoOf,
  presetOf,
  proposalOf,
  readingOf,
  shopItemOf,
  stateOf,
  storyOf,
  summaryOf,
} from './records.ts'

const sentOnce = { retries: 0 }
/**
 * `sentOnce` is spread last, so its zero retries hold whatever `slow` brings along.
 */
export const slowOnce = { ...slow, ...sentOnce }
/** The same limit holds between two chunks of the stream, through the shell's watchdog. */
const SILENCE_MS = 90_000

/** Encoding leaves "." and ".." as they are, and they would lead to another path. */
function segment(id: string) {
  // Matches exactly "", "." and "..". An empty id would leave a path without its story, so it is
  // refused here too, before any request is made.
  if (/^\.{0,2}$/.test(id)) throw new Refusal({ error: '没有这个故事' })
  return id
}
/**
 * `rest` is added outside the template, so its slashes stay: "s1" with "/undo" gives
 * "/api/story/s1/undo". It is not checked, so pass fixed text there and let ids go through
 * `segment`.
 */
export const storyPath = (id: string, rest = '') => at`/api/story/${segment(id)}` + rest

/**
 * Turns a reader for one record into a reader for a whole reply, whose records stand under
 * `items`. `read` returns undefined for a record it can't use.
 */
const items =
  <Item>(read: (item: unknown) => Item | undefined) =>
  (reply: unknown) =>
    listOf(recordOf(reply).items, read)
const storyIn = (reply: unknown) => storyOf(recordOf(reply).story)
const stateIn = (reply: unknown) => stateOf(recordOf(reply).state)
/**
 * A reply may come without a usable story, so callers have to check `story` before they open it.
 */
const started = (reply: unknown) => ({
  story: storyIn(reply),
  warning: optionalText(recordOf(reply).warning),
})

/**
 * A reply without an array is thrown as a refusal, so it can't pass for an empty collection. An
 * empty array is a valid answer.
 */
function mementosIn(reply: unknown) {
  const { mementos } = recordOf(reply)
  if (!Array.isArray(mementos)) throw new Refusal(reply)
  return mementos.map(mementoOf)
}

/**
 * Each `checked` entry pairs a reader for the reply with a function that builds the request from
 * the caller's arguments. All writes here carry `sentOnce` or `slowOnce`; a new one needs the
 * same, or a failed request could be sent again and, for instance, buy a prop twice. `readOnce`
 * asks for the same story as `read`, but gives up after one try.
 */
export const storyClient = {
  list: checked(items(summaryOf), () => ['GET', '/api/story/list']),
  presets: checked(items(presetOf), () => ['GET', '/api/story/presets']),
  rooms: checked(items(presetOf), () => ['GET', '/api/story/rooms']),
  read: checked(storyIn, (id: string) => ['GET', storyPath(id)]),
  readOnce: checked(storyIn, (id: string) => ['GET', storyPath(id)], sentOnce),
  checkpoints: checked(items(checkpointOf), (id: string) => ['GET', storyPath(id, '/checkpoints')]),
  shop: checked(items(shopItemOf), (id: string) => ['GET', storyPath(id, '/shop')]),
  credits: checked(
    (reply) => creditsBalanceOf(reply)?.credits,
    () => ['GET', '/api/user/credits'],
  ),
  collection: checked(
    (reply) => fieldsOf(recordOf(reply).stats) && collectionOf(reply),
    () => ['GET', '/api/story/collection'],
  ),

  create: checked(started, (body: object) => ['makes', 'POST', '/api/story/create', body], slowOnce),
  parse: checked(
    readingOf,
    (text: string, title_hint: string) => ['makes', 'POST', '/api/story/parse', { text, title_hint }],
    slowOnce,
  ),
  proposeCast: checked(
    proposalOf,
    (world: object) => [
      'makes',
      'POST',
      '/api/story/cast',
      { world, count: 'auto', regen: false, avoid: [] },
    ],
    slowOnce,
  ),
  startRoom: checked(
    started,
    (room: string) => ['makes', 'POST', at`/api/story/rooms/${segment(room)}/start`],
    slowOnce,
  ),
  undo: checked(storyIn, (id: string) => ['makes', 'POST', storyPath(id, '/undo'), {}], sentOnce),
  restore: checked(
    storyIn,
    (id: string, checkpoint_id: string) => ['makes', 'POST', storyPath(id, '/restore'), { checkpoint_id }],
    sentOnce,
  ),
  narration: checked(
    recordOf,
    (id: string, len: NarrationLength) => ['sets', 'POST', storyPath(id, '/narration'), { len }],
    sentOnce,
  ),
  arm: checked(
    stateIn,
    (id: string, key: StoryProp, on: boolean) => ['sets', 'POST', storyPath(id, '/arm'), { key, on }],
    sentOnce,
  ),
  buy: checked(
    (reply) => ({ state: stateIn(reply), revived: recordOf(reply).revived === true }),
    (id: string, key: StoryProp) => ['makes', 'POST', storyPath(id, '/buy'), { key }],
    sentOnce,
  ),
  billPick: checked(
    (reply) => stateIn(recordOf(reply).story),
    (id: string, pick: string) => ['makes', 'POST', storyPath(id, '/bill-pick'), { pick }],
    sentOnce,
  ),
  attach: checked(
    (reply) => ({ state: stateIn(reply), god: godOf(recordOf(reply).god) }),
    (id: string, name: string) => ['sets', 'POST', storyPath(id, '/attach'), { name }],
    sentOnce,
  ),
  editCast: checked(
    storyIn,
    (id: string, edit: object) => ['sets', 'POST', storyPath(id, '/cast'), edit],
    sentOnce,
  ),
  feedback: checked(
    recordOf,
    (id: string, vote: 'up' | 'down') => ['sets', 'POST', storyPath(id, '/feedback'), { vote }],
    sentOnce,
  ),
  addMemento: checked(
    mementosIn,
    (memento: Memento & { unless_removed?: boolean }) => [
      'makes',
      'POST',
      '/api/story/collection/memento',
      memento,
    ],
    sentOnce,
  ),
  removeMemento: checked(
    mementosIn,
    (story: string, ch: number) => ['sets', 'DELETE', '/api/story/collection/memento', { story, ch }],
    sentOnce,
  ),

  // Goes to `send` directly, without a reader, so the caller has to read the reply itself. Through
  // `signal` the caller can break the turn off, and the timeout of 90 seconds is counted as
  // silence.
  stream: (id: string, request: StoryTurnRequest, signal: AbortSignal) =>
    send(['makes', 'POST', storyPath(id, '/stream'), request], { ...sentOnce, timeout: SILENCE_MS, signal }),
}

/** The screen shows what came of a write without an answer: the same tap or line is a new wish from now on, no repeat. */
export const forgetLost = (id: string) => forgetUnanswered(storyPath(id))

/**
 * For a write that failed: the story, when the service has carried the write out and only the answer got lost. `isDone`
 * tells by the story. Otherwise the failure is thrown on.
 */
export async function storyAfterLoss(
  failure: unknown,
  id: string,
  isDone: (story: StoryRecord) => boolean | Promise<boolean>,
) {
  // A `Refusal` is an answer from the service, so nothing got lost and the story isn't read. If
  // the read itself fails, its error is swallowed and the caller gets the original failure, which
  // tells more about the action.
  const story = failure instanceof Refusal ? undefined : await storyClient.readOnce(id).catch(() => undefined)
  // `isDone` has to recognise the effect of this very write, for example an entry that wasn't
  // there before. If it is too generous, a failed action is reported as carried out.
  if (!story || !(await isDone(story))) throw failure
  // Reached only once the story has shown the write to be done. After a failure that is thrown on,
  // the write stays remembered as unanswered.
  forgetLost(id)
  return story
}
