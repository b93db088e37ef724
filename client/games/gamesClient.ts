/*
 * Defines the game requests in one table: each entry pairs a request with its limits, and the
 * checked ones also with a parser for the reply.
 */
import { listOf, recordOf } from '../../contract/fields.ts'
import { gameEntryOf } from '../../contract/play/games.ts'
import { at, checked, raw, slow } from '../shell/requests/requestTable.ts'

/**
 * The `open` request takes its address from here, so the path is written only once.
 */
export const gameAddress = (id: string) => at`/api/games/open/${id}`

export const gamesClient = {
  list: checked(
    (reply) => listOf(recordOf(reply).games, gameEntryOf),
    () => ['GET', '/api/games/list'],
    { retries: 0, timeout: 25_000 },
  ),
  download: checked(recordOf, (game_id: string) => ['sets', 'POST', '/api/games/download', { game_id }], {
    ...slow,
    retries: 0,
  }),
  delete: checked(recordOf, (game_id: string) => ['sets', 'POST', '/api/games/delete', { game_id }], {
    retries: 0,
    timeout: 25_000,
  }),
  open: raw((id: string) => ['GET', gameAddress(id)], { retries: 0 }),
}
