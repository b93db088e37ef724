/*
 * Keeps messenger chats by address and, for each, its latest lines with their sounds, whose bytes
 * lie in the file store. A new line and the removal of a chat both pass through `trim`, which
 * deletes rows and then the sound files that these named. Each of the two runs in one transaction,
 * so rows and files are meant to change together.
 */
import type { ChannelKind } from '../../../contract/account/channels.ts'
import { files } from '../files.ts'
import type { Store } from '../store.ts'

const KEPT_LINES = 100

export interface MessengerChat {
  address: string
  account_id: number
  kind: ChannelKind
}

export interface MessengerLine {
  id: number
  is_own: number
  text: string
  /**
   * What the file store gave back for the sound, by which `trim` removes it; null for a line of
   * text alone.
   */
  sound: string | null
}

interface NewLine {
  isOwn: boolean
  text: string
  sound?: { type: string; bytes: Uint8Array }
}

/** The chats of the messenger stand-in, with their latest lines. */
export function messengerChats(store: Store) {
  const { db } = store
  const sounds = store.use(files)
  const add = db.prepare('insert into messenger_chat (address, account_id, kind) values (?, ?, ?)')
  const find = db.prepare('select * from messenger_chat where address = ?')
  const remove = db.prepare('delete from messenger_chat where address = ?')
  const lines = db.prepare('select id, is_own, text, sound from messenger_line where address = ? order by id')
  const addLine = db.prepare('insert into messenger_line (address, is_own, text, sound) values (?, ?, ?, ?)')
  // In SQLite `limit -1` means no limit, so the offset skips the newest lines and the rest go: of
  // 103 lines with 100 kept, the oldest three. `returning` gives their sounds, which can't be
  // looked up once the rows are gone.
  const trimLines = db.prepare(`
    delete from messenger_line where id in
      (select id from messenger_line where address = ? order by id desc limit -1 offset ?)
    returning sound`)

  function trim({ address, account_id }: MessengerChat, kept: number) {
    for (const { sound } of trimLines.all(address, kept) as Pick<MessengerLine, 'sound'>[])
      if (sound) sounds.remove(account_id, sound)
  }

  return {
    add: ({ address, account_id, kind }: MessengerChat) => void add.run(address, account_id, kind),
    find: (address: string) => find.get(address) as MessengerChat | undefined,
    lines: (address: string) => lines.all(address) as unknown as MessengerLine[],
    addLine: (chat: MessengerChat, { isOwn, text, sound }: NewLine, now: number) =>
      store.transaction(() => {
        const file = sound && sounds.add(chat.account_id, { ...sound, purpose: 'messenger-voice' }, now)
        addLine.run(chat.address, Number(isOwn), text, file ?? null)
        trim(chat, KEPT_LINES)
      }),
    remove: (chat: MessengerChat) =>
      store.transaction(() => {
        // Keeping 0 lines deletes them all, and their rows must still be there to tell which sound
        // files go.
        trim(chat, 0)
        remove.run(chat.address)
      }),
  }
}
