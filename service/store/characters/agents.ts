import type { Agent } from '../../../contract/characters/agent.ts'
import { endedCharacters } from '../archive/endedCharacters.ts'
import type { Store } from '../store.ts'
import { type CharacterRow, characterRows } from './characterRows.ts'

export interface AgentRow extends CharacterRow {
  /** The `Agent` as JSON. */
  record: string
}

export const savedAgent = ({ record }: AgentRow) => JSON.parse(record) as Agent

/** The characters that users made, each record whole as it was saved. */
export function agents(store: Store) {
  const { db } = store
  const shared = store.use(characterRows)
  const select = 'select character.*, record from agent join character on id = character_id'
  const list = db.prepare(`${select} where account_id = ? order by id desc`)
  const find = db.prepare(`${select} where account_id = ? and key = ?`)
  const byId = db.prepare(`${select} where id = ?`)
  const save = db.prepare(
    'insert into agent (character_id, record) values (?, ?) on conflict do update set record = excluded.record',
  )
  const removeRecord = db.prepare(`
    delete from agent where character_id = (select id from character where account_id = ? and key = ?)`)
  const removeUnlessSkill = db.prepare(`
    delete from character
    where account_id = ? and key = ? and not exists (select 1 from skill where character_id = character.id)`)

  const rows = (account: number) => list.all(account) as unknown as AgentRow[]
  const row = (account: number, id: string) => find.get(account, id) as AgentRow | undefined

  return {
    /** The newest first. */
    rows,
    row,
    byId: (character: number) => byId.get(character) as AgentRow | undefined,
    find: (account: number, id: string) => {
      const found = row(account, id)
      return found && savedAgent(found)
    },
    /** Replaces the record whole; messages and memory stay. Gives the id of the character's row. */
    save: (account: number, agent: Agent, now: number) =>
      store.transaction(() => {
        const isNew = !row(account, agent.id)
        const character = shared.ensureExact(account, agent.id, now)
        if (isNew) store.use(endedCharacters).keepChatRemoved(account, agent.id, character)
        save.run(character, JSON.stringify(agent))
        shared.touch(character, now)
        return character
      }),
    /** Old agent lists also hold skills: for those only the agent record is removed, and the skill keeps its data. */
    remove: (account: number, id: string) =>
      store.transaction(() => {
        removeRecord.run(account, id)
        removeUnlessSkill.run(account, id)
      }),
  }
}
