/*
 * Stores the switches for proactive messages in one row per account and one per character, and
 * supplies defaults where a row is missing. The defaults differ: an account counts as enabled
 * until it is switched off, a character as off until it is switched on. A change to a character is
 * merged into its current row, which is then written whole.
 */
import type { Store } from '../store.ts'

interface AccountSwitches {
  isEnabled: boolean
  isSilentAtNight: boolean
}

interface SwitchRow {
  is_enabled: number
  is_blocked: number
  paid_day: string
  planned_day: string
}

const untouched: SwitchRow = { is_enabled: 0, is_blocked: 0, paid_day: '', planned_day: '' }

/** Who may send proactive messages: the switches of an account and of each character. */
export function proactiveSwitches({ db }: Store) {
  const ofAccount = db.prepare('select * from proactive_account where account_id = ?')
  const saveAccount = db.prepare(`
    insert into proactive_account (account_id, is_enabled, is_silent_at_night) values (?1, ?2, ?3)
    on conflict do update set is_enabled = ?2, is_silent_at_night = ?3`)
  const ofCharacter = db.prepare('select * from proactive_character where character_id = ?')
  const saveCharacter = db.prepare(`
    insert into proactive_character (character_id, is_enabled, is_blocked, paid_day, planned_day)
    values (?1, ?2, ?3, ?4, ?5)
    on conflict do update set is_enabled = ?2, is_blocked = ?3, paid_day = ?4, planned_day = ?5`)
  const blocked = db.prepare(
    'select key from proactive_character join character on id = character_id where account_id = ? and is_blocked',
  )
  // A character without a row isn't found, which agrees with `untouched`. The empty `planned_day`
  // of a new row differs from every real day, so a character just switched on is found at once.
  // The account's own switch isn't looked at here.
  const unprepared = db.prepare(`
    select character_id from proactive_character
    where is_enabled and not is_blocked and planned_day != ?1`)

  const of = (character: number) => (ofCharacter.get(character) as SwitchRow | undefined) ?? untouched

  return {
    blockedKeys: (account: number) => blocked.all(account).map(({ key }) => String(key)),
    ofAccount(account: number): AccountSwitches {
      const row = ofAccount.get(account)
      // Without a row both fields are undefined: that is not 0, so the account is enabled, and not
      // 1, so it isn't silent at night.
      return { isEnabled: row?.is_enabled !== 0, isSilentAtNight: row?.is_silent_at_night === 1 }
    },
    saveAccount: (account: number, { isEnabled, isSilentAtNight }: AccountSwitches) =>
      void saveAccount.run(account, Number(isEnabled), Number(isSilentAtNight)),
    of,
    change(character: number, fields: Partial<SwitchRow>) {
      // The spread copies, so the shared `untouched` stays as it is. For a character without a
      // row, `{ is_enabled: 1 }` is saved as 1, 0, '' and ''.
      const row = { ...of(character), ...fields }
      saveCharacter.run(character, row.is_enabled, row.is_blocked, row.paid_day, row.planned_day)
    },
    /** The characters that are switched on, of all accounts, for which that day is not yet planned. */
    unprepared: (day: string) => unprepared.all(day).map(({ character_id }) => Number(character_id)),
  }
}
