// How a record of the device and the backup's copy of it become one, beyond "the device's wins".
import { type Fields, fieldsOf, idOf, listOf, numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import { toMillis } from '../../kit/time.ts'
import type { Uniting } from '../storedKeys/storedRecord.ts'

/** The device's list, followed by what only the backup has. */
function joined(here: unknown, there: unknown): unknown[] {
  const own = listOf(here, fieldsOf)
  const ids = new Set(own.map(({ id }) => idOf(id)))
  return [...own, ...listOf(there, fieldsOf).filter(({ id }) => !ids.has(idOf(id)))]
}

/** Group messages have no ids. What never changes in them tells them apart. */
const nameOf = ({ type, agentId, timestamp, text }: Fields) =>
  JSON.stringify([type, agentId, toMillis(timestamp), text])

/** One without a time stays behind the one before it. */
function timed(list: Fields[]) {
  let time = 0
  return list.map((message) => {
    time = Math.max(time, toMillis(message.timestamp))
    return { message, list, time }
  })
}

/**
 * `isOwn`: what is missing of a chat that this device has backed up was deleted here; a backup brings back a cleared one.
 * Up to `backSince` it may also be missing because an older backup has brought the chat back.
 */
function unitedMessages(here: Fields[], there: Fields[], isOwn: boolean, backSince: number): Fields[] {
  const counts = new Map<string, number>()
  for (const message of here) counts.set(nameOf(message), (counts.get(nameOf(message)) ?? 0) + 1)
  const last = there.at(-1)
  if (isOwn && last && counts.has(nameOf(last))) return here
  const [first] = timed(here)
  const missing = timed(there).filter(({ message, time }) => {
    const left = counts.get(nameOf(message)) ?? 0
    counts.set(nameOf(message), left - 1)
    return left <= 0 && !(isOwn && first && time > Math.max(first.time, backSince))
  })
  if (missing.length === 0) return here
  const all = [...timed(here), ...missing].sort((one, other) => one.time - other.time)
  const places = new Map(all.map(({ message }, place) => [nameOf(message), place]))
  return all.map(({ message, list }) => {
    // A quote names its message by the place in the list
    const quoted = list[numberOf(recordOf(message.replyTo).msgIndex, -1)]
    if (!quoted) return message
    return {
      ...message,
      replyTo: { ...recordOf(message.replyTo), msgIndex: places.get(nameOf(quoted)) ?? -1 },
    }
  })
}

function unitedGroups(here: unknown, there: unknown, isOwn: boolean) {
  const others = new Map(listOf(there, fieldsOf).map((group) => [idOf(group.id), group]))
  return joined(here, there).map((entry) => {
    const group = recordOf(entry)
    const other = others.get(idOf(group.id))
    const back = isOwn ? { backSince: Date.now() } : {}
    if (!other) return group
    if (other === group) return { ...group, ...back }
    const own = listOf(group.messages, fieldsOf)
    const theirs = listOf(other.messages, fieldsOf)
    const messages = unitedMessages(own, theirs, isOwn, numberOf(group.backSince))
    return messages === own ? group : { ...group, messages, ...back }
  })
}

/** Older versions stored the voices as a bare list. */
function unitedVoices(here: unknown, there: unknown) {
  const [own, theirs] = [here, there].map((stored) =>
    Array.isArray(stored) ? { slots: stored } : recordOf(stored),
  )
  return {
    ...own,
    slots: joined(own?.slots, theirs?.slots),
    unlocked: Math.max(numberOf(recordOf(own).unlocked), numberOf(recordOf(theirs).unlocked)),
  }
}

function unitedPet(here: unknown, there: unknown) {
  const isCaredFor = (pet: unknown) => {
    const { name, affinity, affinitySnapshot } = recordOf(pet)
    return textOf(name) !== '' || numberOf(affinity) + numberOf(affinitySnapshot) > 0
  }
  if (isCaredFor(here) || !isCaredFor(there)) return here
  return { ...recordOf(there), openCharges: {} } // The other device asks for their answers itself
}

const unitedBy: Partial<Record<Uniting, (here: unknown, there: unknown, isOwn: boolean) => unknown>> = {
  greatest: (here, there) => Math.max(numberOf(here), numberOf(there)),
  allTrue: (here, there) => {
    const isTrue = ([, value]: [string, unknown]) => value === true
    return { ...recordOf(here), ...Object.fromEntries(Object.entries(recordOf(there)).filter(isTrue)) }
  },
  items: joined,
  groups: unitedGroups,
  voices: unitedVoices,
  pet: unitedPet,
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** The text to store; undefined when the device's stays. `isOwn`: the backup was made on this device. */
export function united(uniting: Uniting, here: string, there: string, isOwn = false): string | undefined {
  const unite = unitedBy[uniting]
  const [own, theirs] = [parsed(here), parsed(there)]
  if (!unite || own === undefined || theirs === undefined) return
  const text = JSON.stringify(unite(own, theirs, isOwn))
  return text === JSON.stringify(own) ? undefined : text
}
