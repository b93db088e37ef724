/** Copies a text to the clipboard. False when both the clipboard API and the fallback failed. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    return copyBySelection(text) // Web views and pages without https often have no clipboard to write to
  }
}

function copyBySelection(text: string): boolean {
  const focused = document.activeElement
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true // Keeps the keyboard down
  field.style.cssText = 'position:fixed;top:0;opacity:0'
  // An open dialog holds the focus, so the field has to be inside it
  ;(focused?.closest('[role="dialog"], [role="alertdialog"]') ?? document.body).append(field)
  try {
    field.select()
    return document.execCommand('copy')
  } catch {
    return false
  } finally {
    field.remove()
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  }
}
