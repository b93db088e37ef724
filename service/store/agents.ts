/*
 * Saves each account's agents as JSON, found by account and id together, so two accounts may use
 * the same id without touching each other's records.
 */
import type { Agent } from '../../contract/agent.ts'
import type { Store } from './store.ts'

/** The characters that users made, each record whole as it was saved. */
export function agents(store: Store) {
  const { db } = store
  const list = db.prepare('select record from agent where account_id = ? order by number desc')
  const find = db.prepare('select record from agent where account_id = ? and id = ?')
  // An update leaves `number` alone, so an edited agent keeps its place in the list.
  const save = db.prepare(
    `insert into agent (account_id, id, record) values (?, ?, ?)
    on conflict (account_id, id) do update set record = excluded.record`,
  )
  const remove = db.prepare('delete from agent where account_id = ? and id = ?')
  const recordOf = (row: unknown) => JSON.parse((row as { record: string }).record) as Agent

  return {
    /** The newest first. */
    list: (account: number) => list.all(account).map(recordOf),
    find(account: number, id: string) {
      const row = find.get(account, id)
      return row && recordOf(row)
    },
    // The id column is taken from the record, which keeps the two in agreement.
    save: (account: number, agent: Agent) => void save.run(account, agent.id, JSON.stringify(agent)),
    remove: (account: number, id: string) => void remove.run(account, id),
  }
}
