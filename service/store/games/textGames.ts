/*
 * Keeps text games in play, the results of finished ones and the puzzles revealed to an account,
 * all in the database. A game is added once and then read and advanced move by move, each write
 * carrying the move count that was read. The caller supplies the age limit: given the same moment,
 * `find` and `pending` see the games played after it and `expire` deletes the rest, so no game
 * falls into both groups. A result goes into a table of its own by a separate call, and so isn't
 * touched when its game expires.
 */
import type { TextGameId } from '../../../contract/play/textGames.ts'
import type { Store } from '../store.ts'

export interface StoredGame {
  id: string
  account_id: number
  character_id: number
  game: TextGameId
  /** JSON of the options that it was started with. */
  chosen: string
  /** JSON of the game's own state. */
  state: string
  /** JSON of the messages so far. */
  messages: string
  /**
   * Counts the stored moves and doubles as the row's version. Pass `advance` the number that was
   * read, not the next one, since the statement adds 1 itself.
   */
  moves: number
  spent: number
  /**
   * 0 or 1, as SQLite has no boolean type.
   */
  is_finished: number
  played_at: number
}

export interface GameResult {
  /** Null once the character is deleted. */
  character_id: number | null
  game: string
  is_won: number
  title: string
  review: string
  turns: number
  ended_at: number
}

export function textGameRecords({ db }: Store) {
  const add = db.prepare(`
    insert into text_game (id, account_id, character_id, game, chosen, state, messages, moves, spent, is_finished, played_at)
    values (:id, :account_id, :character_id, :game, :chosen, :state, :messages, :moves, :spent, :is_finished, :played_at)`)
  // Check and increase happen in one statement, so no other write can come between them. When two
  // requests both read `moves` as 4, the first sets it to 5; the second then finds no row with 4
  // and changes nothing.
  const advance = db.prepare(`
    update text_game set state = ?, messages = ?, spent = ?, is_finished = ?, played_at = ?, moves = moves + 1
    where id = ? and moves = ?`)
  const find = db.prepare('select * from text_game where account_id = ? and id = ? and played_at > ?')
  const pending = db.prepare(`
    select * from text_game where account_id = ? and played_at > ? and not is_finished order by played_at desc`)
  const expire = db.prepare('delete from text_game where account_id = ? and played_at <= ?')
  const addResult = db.prepare(`
    insert into text_game_result (account_id, character_id, game, is_won, title, review, turns, ended_at)
    values (:account, :character_id, :game, :is_won, :title, :review, :turns, :ended_at)`)
  // The id settles the order of results that ended in the same millisecond.
  const results = db.prepare(
    'select * from text_game_result where account_id = ? order by ended_at desc, id desc',
  )
  // `total` gives 0 for a character without results, where `sum` would give null.
  const together = db.prepare(
    'select count(*) as played, total(is_won) as won from text_game_result where character_id = ?',
  )
  const reveal = db.prepare('insert or ignore into revealed_puzzle (account_id, title) values (?, ?)')
  const revealed = db.prepare('select 1 from revealed_puzzle where account_id = ? and title = ?')

  return {
    // The field names double as the statement's named parameters, so a field renamed in
    // `StoredGame` has to be renamed in the SQL too.
    add: (game: StoredGame) => void add.run({ ...game }),
    /** Stores the game after a move. False when another move has been stored since `game.moves` was read. */
    advance: ({ id, moves, state, messages, spent, is_finished, played_at }: StoredGame) =>
      Number(advance.run(state, messages, spent, is_finished, played_at, id, moves).changes) === 1,
    // Asks for the account as well as the id, so a game's id finds nothing under another account.
    find: (account: number, id: string, since: number) =>
      find.get(account, id, since) as StoredGame | undefined,
    pending: (account: number, since: number) => pending.all(account, since) as unknown as StoredGame[],
    expire: (account: number, until: number) => void expire.run(account, until),
    addResult: (account: number, result: GameResult) => void addResult.run({ account, ...result }),
    /** Latest first. */
    results: (account: number) => results.all(account) as unknown as GameResult[],
    reveal: (account: number, puzzle: string) => void reveal.run(account, puzzle),
    isRevealed: (account: number, puzzle: string) => revealed.get(account, puzzle) !== undefined,
    // An aggregate without grouping gives exactly one row, even when nothing matches, so there is
    // no undefined to handle.
    playedWith: (character: number) => together.get(character) as { played: number; won: number },
  }
}
