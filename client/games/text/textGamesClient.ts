/*
 * Sends the requests of the text games and hands back each reply as a record, error replies
 * included, so callers must look at `success` or the expected fields. Only an unreadable body is
 * absorbed here: a request that fails outright still rejects, and callers have to catch it.
 */
import { type Fields, recordOf } from '../../../contract/fields.ts'
import { at, raw } from '../../shell/requests/requestTable.ts'
import type { Effect } from '../../shell/requests/writeKeys.ts'

/**
 * No retries for either kind of request: a start or move whose answer got lost may already have
 * been carried out and charged.
 */
const quick = { retries: 0, timeout: 25_000 }
/** One move may wait for the model twice. */
const patient = { retries: 0, timeout: 240_000 }

/** Reads the reply whatever its status; a body that isn't JSON counts as an empty record. */
const lenient =
  <Args extends unknown[]>(send: (...args: Args) => Promise<Response>) =>
  async (...args: Args): Promise<Fields> =>
    recordOf(await (await send(...args)).json().catch(() => undefined))

const get = (path: string) => lenient(raw(() => ['GET', path], quick))

export const textGamesClient = {
  list: get('/api/games-text/list'),
  pending: get('/api/games-text/pending'),
  stats: get('/api/games-text/stats'),
  characters: get('/api/agent/profile/list'),
  credits: get('/api/user/credits'),
  options: lenient(raw((game: string) => ['GET', at`/api/games-text/options?game=${game}`], quick)),
  start: lenient(raw((body: Fields) => ['makes', 'POST', '/api/games-text/start', body], patient)),
  resume: lenient(
    raw((session_id: string) => ['sets', 'POST', '/api/games-text/continue', { session_id }], quick),
  ),
  move: lenient(raw((move: Effect, body: Fields) => [move, 'POST', '/api/games-text/action', body], patient)),
}
