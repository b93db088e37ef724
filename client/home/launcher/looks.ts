import { columnOf, rowOf, type Size } from './layout/grid.ts'

const colourFunctions = /^(rgba?|hsla?|oklch|(repeating-)?(linear|radial|conic)-gradient)$/i

/**
 * True for a colour or gradient. Tile backgrounds can come from outside, and a style value could load an address.
 */
export function isPlainBackground(value: unknown): value is string {
  if (typeof value !== 'string' || !/^[\w\s#%.,()-]+$/.test(value)) return false
  const beforeBrackets = value.split('(').slice(0, -1)
  return beforeBrackets.every((part) =>
    colourFunctions.test(
      part
        .trimEnd()
        .split(/[^\w-]/)
        .at(-1) ?? '',
    ),
  )
}

const cells = (count: number) => `calc(${count} * var(--step))`
const length = (count: number) => `calc(${count} * var(--step) - 8px)`

/**
 * A block's size and position on its grid. Position is a transform, so displaced blocks slide without a reflow. CSS
 * variables are avoided, since changing one restyles every child.
 */
export const placeStyle = (cell: number, { w, h }: Size) => ({
  width: length(w),
  height: length(h),
  transform: `translate(${cells(columnOf(cell))}, ${cells(rowOf(cell))})`,
})
