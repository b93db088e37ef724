import { shallowReactive } from 'vue'

/**
 * Knows how each field of a form is stored, so that a save sends only what the user changed: it neither empties a field
 * that couldn't be read, nor takes back what was changed elsewhere in the meantime.
 */
export function trackEdits<Form extends object>(form: Form) {
  /** The stored value of each field that was read, as JSON. */
  const stored = shallowReactive(new Map<keyof Form, string>())
  /** What was sent and not answered, as JSON: it may be stored, so that also the old value is a change. */
  const unanswered = shallowReactive(new Map<keyof Form, string>())
  const jsonOf = (value: unknown) => JSON.stringify(value) ?? ''
  const isEdited = (field: keyof Form) =>
    unanswered.has(field) || (stored.has(field) && jsonOf(form[field]) !== stored.get(field))

  /** These values are now stored. The form keeps what it shows. */
  function saved(fields: Partial<Form>) {
    for (const field of Object.keys(fields) as (keyof Form)[]) {
      stored.set(field, jsonOf(fields[field]))
      unanswered.delete(field)
    }
  }

  return {
    isRead: (field: keyof Form) => stored.has(field),
    /** Puts the user's text onto the one that is stored by the time of the save. Got before the form may change. */
    lineMerge(field: keyof Form) {
      const before = JSON.parse(stored.get(field) ?? '""') as string
      const sent = unanswered.get(field)
      return (now: string, typed: string) =>
        jsonOf(now) === sent ? typed : withLineEdits(now, before, typed)
    },
    saved,
    /** These values were sent, and no answer came. */
    leftUnanswered(fields: Partial<Form>) {
      for (const field of Object.keys(fields) as (keyof Form)[])
        if (stored.has(field)) unanswered.set(field, jsonOf(fields[field]))
    },
    /** Shows fields as they were read, except where the user has changed them since an earlier read. */
    read(fields: Partial<Form>) {
      const untouched = Object.entries(fields).filter(([field]) => !isEdited(field as keyof Form))
      Object.assign(form, Object.fromEntries(untouched))
      saved(fields)
    },
    /** Takes what the user entered. A field that wasn't read counts as stored the way the form showed it. */
    edit(fields: Partial<Form>) {
      for (const field of Object.keys(fields) as (keyof Form)[])
        if (!stored.has(field)) stored.set(field, jsonOf(form[field]))
      Object.assign(form, fields)
    },
    hasChanges: () => [...stored.keys()].some(isEdited),
    /** The read fields that the user has changed, as copies. */
    changes(): Partial<Form> {
      const edited = [...stored.keys()].filter(isEdited).map((field) => [field, form[field]])
      return copyOf(Object.fromEntries(edited) as Partial<Form>)
    },
    /** Another record is about to be read into the form. */
    forget() {
      stored.clear()
      unanswered.clear()
    },
  }
}

/** Also copies what Vue has made reactive. */
export const copyOf = <Value>(value: Value) => JSON.parse(JSON.stringify(value)) as Value

/**
 * The stored list with what the user did to `before` to make it `after`: changed, added and removed entries, which are
 * known by their ids. An entry that was removed elsewhere stays removed.
 */
export function withListEdits<Item extends { id: string }>(stored: Item[], before: Item[], after: Item[]) {
  const find = (list: Item[], id: string) => list.find((item) => item.id === id)
  const isChanged = (item: Item) => JSON.stringify(item) !== JSON.stringify(find(before, item.id))
  const kept = stored.filter(({ id }) => find(after, id) || !find(before, id))
  const added = after.filter(({ id }) => !find(before, id) && !find(stored, id))
  return [
    ...kept.map((item) => {
      const own = find(after, item.id)
      return own && isChanged(own) ? own : item
    }),
    ...added,
  ]
}

/**
 * The same for a text whose lines are entries: the user's text without the lines that were removed elsewhere, and with
 * those that were added there.
 */
export function withLineEdits(stored: string, before: string, after: string) {
  if (stored === before) return after
  const [now, old, typed] = [stored, before, after].map((text) => text.split('\n')) as [
    string[],
    string[],
    string[],
  ]
  const missesIn = (lines: string[]) => {
    const known = new Set(lines)
    return (line: string) => line.trim() !== '' && !known.has(line)
  }
  const [isNew, isGone, isUntyped] = [missesIn(old), missesIn(now), missesIn(typed)]
  const kept = typed.filter((line) => isNew(line) || !isGone(line))
  const added = now.filter((line) => isNew(line) && isUntyped(line))
  return added.length > 0 ? [kept.join('\n').trimEnd(), ...added].filter(Boolean).join('\n') : kept.join('\n')
}
