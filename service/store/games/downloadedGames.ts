/*
 * Keeps each account's downloaded games in the database, the entry as JSON beside the HTML, so
 * that listing the games loads no pages.
 */
import type { GameEntry } from '../../../contract/play/games.ts'
import type { Store } from '../store.ts'

/** The games that a user has downloaded, each one HTML page. */
export function downloadedGames({ db }: Store) {
  const add = db.prepare(
    'insert or replace into downloaded_game (account_id, game_id, entry, page) values (?, ?, ?, ?)',
  )
  // SQLite normally gives a new row a rowid above the existing ones, so games come in the order
  // they were added.
  const entries = db.prepare('select entry from downloaded_game where account_id = ? order by rowid')
  const page = db.prepare('select page from downloaded_game where account_id = ? and game_id = ?')
  const remove = db.prepare('delete from downloaded_game where account_id = ? and game_id = ?')

  return {
    add: (account: number, entry: GameEntry, html: string) =>
      void add.run(account, entry.id, JSON.stringify(entry), html),
    entries: (account: number) =>
      (entries.all(account) as { entry: string }[]).map(({ entry }) => JSON.parse(entry) as GameEntry),
    // Undefined when this account has no such game, even if another account has it.
    page: (account: number, id: string) => (page.get(account, id) as { page: string } | undefined)?.page,
    remove: (account: number, id: string) => void remove.run(account, id),
  }
}
