import type { Store } from '../store.ts'

export interface Turn {
  client_msg_id: string
  /** The place of the user's message. */
  at: number
  price: number
  search: number
  /** The reply form as JSON; null while the character is still writing. */
  answer: string | null
}

/** The turns of the user, each named by the client so that a repeat is known as one. */
export function turns(store: Store) {
  const { db } = store
  const columns = 'client_msg_id, at, price, search, answer'
  const find = db.prepare(`select ${columns} from chat_turn where character_id = ? and client_msg_id = ?`)
  const open = db.prepare(
    `select ${columns} from chat_turn where character_id = ? and answer is null order by at`,
  )
  const owing = db.prepare('select distinct character_id from chat_turn where answer is null')
  const add = db.prepare(
    'insert into chat_turn (character_id, client_msg_id, at, price, search) values (?, ?, ?, ?, ?)',
  )
  const answer = db.prepare('update chat_turn set answer = ? where character_id = ? and client_msg_id = ?')
  const remove = db.prepare('delete from chat_turn where character_id = ? and client_msg_id = ?')
  const forgetBefore = db.prepare(
    'delete from chat_turn where character_id = ? and at < ? and answer is not null',
  )

  return {
    find: (character: number, id: string) => find.get(character, id) as Turn | undefined,
    open: (character: number) => open.all(character) as unknown as Turn[],
    /** The characters that owe a reply. */
    owing: () => owing.all().map(({ character_id }) => Number(character_id)),
    add: (character: number, { client_msg_id, at, price, search }: Omit<Turn, 'answer'>) =>
      void add.run(character, client_msg_id, at, price, search),
    answer: (character: number, id: string, reply: string) => void answer.run(reply, character, id),
    remove: (character: number, id: string) => void remove.run(character, id),
    /** Old turns are never repeated, so their answers can go. */
    forgetBefore: (character: number, at: number) => void forgetBefore.run(character, at),
  }
}
