import type { Store } from '../store.ts'

export interface ClawPlayer {
  coins: number
  plays: number
  wins: number
  fragments: number
  /** Plays since the last fragments were won. */
  dry_spell: number
  /** The index of the prize that the next play is for; null until it is drawn. */
  target: number | null
  /** The target of the play that is paid for but not claimed yet. */
  outstanding: number | null
}

const newcomer: ClawPlayer = {
  coins: 0,
  plays: 0,
  wins: 0,
  fragments: 0,
  dry_spell: 0,
  target: null,
  outstanding: null,
}

/** Each account's standing at each claw machine. */
export function clawPlayers({ db }: Store) {
  const find = db.prepare(
    `select coins, plays, wins, fragments, dry_spell, target, outstanding
     from claw_player where account_id = ? and activity_id = ?`,
  )
  const save = db.prepare('insert or replace into claw_player values (?, ?, ?, ?, ?, ?, ?, ?, ?)')
  const fragments = db.prepare('select total(fragments) as won from claw_player where account_id = ?')

  return {
    of: (account: number, machine: string): ClawPlayer => ({ ...newcomer, ...find.get(account, machine) }),
    save(account: number, machine: string, player: ClawPlayer) {
      const { coins, plays, wins, fragments, dry_spell, target, outstanding } = player
      save.run(account, machine, coins, plays, wins, fragments, dry_spell, target, outstanding)
    },
    /** At all machines together. */
    fragmentsWon: (account: number) => (fragments.get(account) as { won: number }).won,
  }
}
