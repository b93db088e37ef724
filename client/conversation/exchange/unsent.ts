import { skillMessagesOf } from '../../../contract/chat/chat.ts'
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
export function keepUnsent(slug: string, { _unsentId, ...entry }: ChatEntry) {
  const message = Object.entries(entry).filter(([name]) => !name.startsWith('_'))
  return write(slug, [...readRecords(slug), { ...Object.fromEntries(message), id: _unsentId }])
}

export function dropUnsent(slug: string, ...entries: ChatEntry[]) {
  const ids = new Set(entries.map(({ _unsentId }) => _unsentId))
  const records = readRecords(slug)
  const left = records.filter(({ id }) => !ids.has(optionalText(id)))
  if (left.length < records.length) write(slug, left)
}

/** What an earlier visit left over, as failed messages with their retry. */
export const unsentEntries = (slug: string, shown: ChatEntry[]): ChatEntry[] =>
  readRecords(slug).flatMap((record) => {
    const id = optionalText(record.id)
    const [message] = skillMessagesOf([record]) ?? []
    if (!id || !message || shown.some(({ _unsentId }) => _unsentId === id)) return []
    return entryOf({ ...message, _unsentId: id, _isLocal: true, _failed: true, _retryable: true })
  })
