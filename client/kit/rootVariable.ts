/** Sets a style variable for the whole document; an empty value removes it. */
export function setRootVariable(name: string, value: string | undefined) {
  const { style } = document.documentElement
  if (value) style.setProperty(name, value)
  else style.removeProperty(name)
}
