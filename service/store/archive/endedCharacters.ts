import { sha256Hex } from '../../digest.ts'
import type { Store } from '../store.ts'

/** The last days that a deleted character's services were paid for; empty for a service that it never had. */
export interface EndedCharacter {
  lived_until: string
  moments_paid: string
  proactive_paid: string
  /** The user deleted just this one, not all of them. */
  is_alone: number
}

const days = ['lived_until', 'moments_paid', 'proactive_paid'] as const

const digestOf = (account: number, key: string) => sha256Hex(`${account} ${key}`)

/** Remembers deleted characters, since a restore may bring them back. */
export function endedCharacters({ db }: Store) {
  // Only the chats with agents are on the user's devices, too
  const rowsWhere = (condition: string) =>
    db.prepare(`
      select account_id, key, coalesce(lived_until, '') as lived_until,
        coalesce(moment_switch.paid_day, '') as moments_paid,
        coalesce(proactive_character.paid_day, '') as proactive_paid,
        iif(id in (select character_id from agent), (select json_group_array(at) from (
          select at from chat_message where character_id = character.id
          union select at from removed_message where character_id = character.id)), '[]') as messages
      from character
        left join life on life.character_id = id
        left join moment_switch on moment_switch.character_id = id
        left join proactive_character on proactive_character.character_id = id
      where ${condition}`)
  const [one, all] = [rowsWhere('id = ?'), rowsWhere('account_id = ?')]
  const add = db.prepare(`
    insert into ended_character (account_id, digest, is_alone, messages, ${days.join()}) values (?, ?, ?, ?, ?, ?, ?)
    on conflict do update set is_alone = excluded.is_alone,
      messages = iif(length(excluded.messages) > length(messages), excluded.messages, messages),
      ${days.map((day) => `${day} = max(${day}, excluded.${day})`).join()}`)
  const find = db.prepare(
    `select is_alone, ${days.join()} from ended_character where account_id = ? and digest = ?`,
  )

  const removeMessages = db.prepare(`
    insert or ignore into removed_message (character_id, at)
    select ?, value from ended_character, json_each(messages) where account_id = ? and digest = ?`)

  function note(rows: unknown[], isAlone: boolean) {
    for (const { account_id, key, messages, ...row } of rows as (EndedCharacter & {
      account_id: number
      key: string
      messages: string
    })[]) {
      const paid = days.map((day) => row[day])
      add.run(account_id, digestOf(account_id, key), Number(isAlone), messages, ...paid)
    }
  }

  return {
    /** Call these before the deletion. */
    noteOne: (character: number) => note(one.all(character), true),
    noteAll: (account: number) => note(all.all(account), false),
    find: (account: number, key: string) =>
      find.get(account, digestOf(account, key)) as EndedCharacter | undefined,
    /** For a character that is made anew: the old chat, which another device may still hold, stays deleted. */
    keepChatRemoved: (account: number, key: string, character: number) =>
      void removeMessages.run(character, account, digestOf(account, key)),
  }
}
