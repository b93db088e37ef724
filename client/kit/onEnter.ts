/** A handler for the Enter key of a text box. The Enter that ends an input method's composition is left alone. */
export const onEnter = (submit: () => unknown) => (event: KeyboardEvent) => {
  if (event.isComposing) return
  event.preventDefault()
  submit()
}
