import { type SkillMessage, skillMessagesOf } from '../../../contract/chat/chat.ts'
import { fieldsOf, listOf, optionalText } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { unsentKey } from '../../shell/stores/unsentMessages.ts'
import { type ChatEntry, entryOf } from '../entries.ts'

/** These messages outlive the screen, a reload and the login. */
const readRecords = (slug: string) => listOf(deviceStorage.json(unsentKey(slug)), fieldsOf)

function write(slug: string, records: object[]) {
  if (records.length) return deviceStorage.setJson(unsentKey(slug), records)
  deviceStorage.remove(unsentKey(slug))
  return true
}

/** Called before the message goes out, since the page may end before its answer. False when there is no room for it. */
export function keepUnsent(slug: string, { client_msg_id, ...entry }: ChatEntry) {
  const message = Object.entries(entry).filter(([name]) => !name.startsWith('_'))
  return write(slug, [...readRecords(slug), { ...Object.fromEntries(message), id: client_msg_id }])
}

export function dropUnsent(slug: string, ...entries: ChatEntry[]) {
  const ids = new Set(entries.map(({ client_msg_id }) => client_msg_id))
  const records = readRecords(slug)
  const left = records.filter(({ id }) => !ids.has(optionalText(id)))
  if (left.length < records.length) write(slug, left)
}

/** What an earlier visit left over, as failed messages with their retry. */
export const unsentEntries = (slug: string, shown: ChatEntry[]): ChatEntry[] =>
  readRecords(slug).flatMap((record) => {
    const id = optionalText(record.id)
    const [message] = skillMessagesOf([record]) ?? []
    if (!id || !message || shown.some(({ client_msg_id }) => client_msg_id === id)) return []
    return entryOf({ ...message, client_msg_id: id, _isLocal: true, _failed: true, _retryable: true })
  })

/** The service has got it, and no request of this page waits for its reply. */
const hasArrived = ({ _isLocal, _isSending }: ChatEntry) => !_isLocal && !_isSending

/** The device's copies of messages that have arrived: the service may lose them yet, if their reply fails. */
export function unsettled(slug: string, entries: ChatEntry[]) {
  const arrived = new Set(entries.filter(hasArrived).map(({ client_msg_id }) => client_msg_id))
  return unsentEntries(slug, []).filter(({ client_msg_id }) => arrived.has(client_msg_id))
}

/** The list once no reply is left to be written: a message that the service has no longer counts as unsent. */
export function settle(slug: string, entries: ChatEntry[], history: SkillMessage[]) {
  const stamps = new Set(history.map(({ ts }) => ts))
  dropUnsent(slug, ...entries.filter((entry) => hasArrived(entry) && stamps.has(entry.ts)))
  const unsent = new Map(unsettled(slug, entries).map((copy) => [copy.client_msg_id, copy]))
  // The pictures of a message have a bubble each, and come back as one
  return [...new Set(entries.map((entry) => unsent.get(entry.client_msg_id) ?? entry))]
}
