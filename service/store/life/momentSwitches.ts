import type { Store } from '../store.ts'

interface MomentSwitch {
  is_enabled: number
  is_free: number
  paused_by: '' | 'user' | 'credits'
  paid_day: string
  planned_day: string
  cover: string
  visited_at: number
}

const off: MomentSwitch = {
  is_enabled: 0,
  is_free: 0,
  paused_by: '',
  paid_day: '',
  planned_day: '',
  cover: '',
  visited_at: 0,
}

/** Whose moments are on, by the id of the character's row. */
export function momentSwitches({ db }: Store) {
  const columns = Object.keys(off)
  const find = db.prepare(`select ${columns.join()} from moment_switch where character_id = ?`)
  const save = db.prepare(`
    insert into moment_switch (character_id, ${columns.join()}) values (:id, ${columns.map((name) => `:${name}`).join()})
    on conflict do update set ${columns.map((name) => `${name} = excluded.${name}`).join()}`)
  const unprepared = db.prepare(`
    select character_id from moment_switch
    where (is_enabled or is_free) and paused_by != 'user' and (planned_day != ?1 or paid_day != ?1)`)

  const of = (character: number) => (find.get(character) as MomentSwitch | undefined) ?? off

  return {
    of,
    change: (character: number, changes: Partial<MomentSwitch>) =>
      void save.run({ id: character, ...of(character), ...changes }),
    /** The characters of all accounts for whom this day is still to be paid or planned. */
    unprepared: (day: string) => unprepared.all(day).map((row) => Number(row.character_id)),
  }
}
