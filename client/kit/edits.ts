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
const copyOf = <Value>(value: Value) => JSON.parse(JSON.stringify(value)) as Value
