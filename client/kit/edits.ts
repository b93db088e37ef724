import { shallowReactive } from 'vue'

/**
 * Knows how each field of a form is stored, so that a save sends only what the user changed: it neither empties a field
 * that couldn't be read, nor takes back what was changed elsewhere in the meantime.
 */
export function trackEdits<Form extends object>(form: Form) {
  /** The stored value of each field that was read, as JSON. */
  const stored = shallowReactive(new Map<keyof Form, string>())
  const jsonOf = (value: unknown) => JSON.stringify(value) ?? ''
  const isEdited = (field: keyof Form) => stored.has(field) && jsonOf(form[field]) !== stored.get(field)

  /** These values are now stored. The form keeps what it shows. */
  function saved(fields: Partial<Form>) {
    for (const field of Object.keys(fields) as (keyof Form)[]) stored.set(field, jsonOf(fields[field]))
  }

  return {
    isRead: (field: keyof Form) => stored.has(field),
    saved,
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
    forget: () => stored.clear(),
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
