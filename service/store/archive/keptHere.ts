import { forgottenMemories } from '../chats/forgottenMemories.ts'
import type { Store } from '../store.ts'
import { type ArchivedTable, jsonRecordOf, type Row, type Value } from './archivedTables.ts'
import { type EndedCharacter, endedCharacters } from './endedCharacters.ts'
import type { MergeTarget, Placed } from './mergeTarget.ts'
import { addedWithCharacter, growingColumns, settingTables, storyParts, switchRows } from './tableRules.ts'
import { picked } from './undoLog.ts'

/** The services that a character is charged for by the day. */
const dailyServices: Record<string, { pause: Row; paidDay: string; endedOn: keyof EndedCharacter }> = {
  life: { pause: { is_paused: 1 }, paidDay: 'lived_until', endedOn: 'lived_until' },
  moment_switch: { pause: { paused_by: 'user' }, paidDay: 'paid_day', endedOn: 'moments_paid' },
  proactive_character: { pause: { is_enabled: 0 }, paidDay: 'paid_day', endedOn: 'proactive_paid' },
}

const isEmpty = (value: unknown) =>
  value === '' || value === null || (Array.isArray(value) && value.length === 0)

const later = (one: Value = null, other: Value = null) =>
  String(one ?? '') > String(other ?? '') ? one : other

/** The local settings, completed by those that only the backup has. */
function filledIn({ hiddenMembers }: ArchivedTable, local: Row, archived: Row): Row {
  function fill(column: string, value: Value) {
    const [own, other] = [jsonRecordOf(local[column]), jsonRecordOf(value)]
    if (!own || !other) return (local[column] ?? '') === '' ? value : local[column]
    const joined = { ...other, ...own }
    // A new account starts with an empty list of models, which is no choice of the user
    for (const member of new Map(hiddenMembers).get(column) ?? [])
      if (member in other && isEmpty(own[member])) joined[member] = other[member]
    return JSON.stringify(joined)
  }
  return Object.fromEntries(
    Object.entries(archived).map(([column, value]) => [column, fill(column, value) ?? null]),
  )
}

/** What the user has decided on this device, which no backup overrules. */
export function keptHere(store: Store, target: MergeTarget) {
  const { account, isOwn, pausesServices, occasion, forgottenBefore } = target
  const ended = store.use(endedCharacters)
  /** Read before the backup's own list of forgotten matters joins it, by which that backup's memories have gone already. */
  const forgottenAt = store.use(forgottenMemories).reader(account, forgottenBefore)

  /** Progress comes from the side that has lived further; the switches stay as they are here. */
  const lifeChanges = (local: Row, archived: Row, wins: boolean) => {
    const [here, there] = [String(local.lived_until), String(archived.lived_until)]
    return there > here || (there === here && wins) ? picked(archived, ['state', 'lived_until']) : {}
  }

  /** What a character or the user noted down, and the user has had forgotten since. */
  const isForgotten = (name: string, { value = null, at = null, content = null, written_at = null }: Row) => {
    if (name === 'chat_fact') return (forgottenAt(String(value)) ?? 0) > Number(at) / 1000
    return name === 'user_note' && (forgottenAt(String(content)) ?? 0) > Number(written_at)
  }

  const endOf = (character?: Placed) => ended.find(account, String(character?.local.key))

  return {
    /** Whether a row that only the backup has may be added. `owner` is the row through which it belongs to the account. */
    mayAdd({ name }: ArchivedTable, row: Row, owner?: Placed) {
      if (occasion === 'along' && name === 'character' && ended.find(account, String(row.key))?.is_alone)
        return false
      if (occasion !== 'chosen' && isForgotten(name, row)) return false
      if (isOwn && switchRows.includes(name)) return false
      // A dearer tier is chosen anew for a character that was deleted here
      if (name === 'character_tier' && endOf(owner)) return false
      return owner?.isReplaced || ![...addedWithCharacter, ...storyParts].includes(name)
    },

    /** The row as it may be added: nothing is charged for unasked, and no day a second time. */
    added({ name }: ArchivedTable, row: Row, owner?: Placed): Row {
      const service = dailyServices[name]
      const end = service && endOf(owner)
      if (!service || (!pausesServices && !end)) return row
      const { pause, paidDay, endedOn } = service
      const paid = end ? { [paidDay]: later(row[paidDay], end[endedOn]) ?? '' } : {}
      return { ...row, ...pause, ...paid }
    },

    /** What the backup's row changes in the one that is here. `wins`: its character was used there last. */
    changes(table: ArchivedTable, local: Row, archived: Row, wins: boolean, owner?: Placed): Row {
      if (settingTables.includes(table.name)) return filledIn(table, local, archived)
      if (dailyServices[table.name] && !owner?.isReplaced)
        return table.name === 'life' ? lifeChanges(local, archived, wins) : {}
      const changes = wins ? { ...archived } : {}
      for (const column of growingColumns[table.name] ?? [])
        changes[column] = Math.max(Number(local[column]), Number(archived[column]))
      if (table.name !== 'character') return changes
      // A memory that was cleared as a whole
      if (occasion === 'chosen' && !local.memory) changes.memory = archived.memory ?? ''
      return { ...changes, auto_read: local.auto_read ?? archived.auto_read ?? null }
    },
  }
}
