const colourFunctions = /^(rgba?|hsla?|oklch|(repeating-)?(linear|radial|conic)-gradient)$/i

/**
 * True for a colour or gradient. Tile backgrounds can come from outside, and a style value could load an address.
 */
export function isPlainBackground(value: unknown): value is string {
  if (typeof value !== 'string' || !/^[\w\s#%.,()-]+$/.test(value)) return false
  return [...value.matchAll(/([\w-]*)\s*\(/g)].every(([, name = '']) => colourFunctions.test(name))
}
