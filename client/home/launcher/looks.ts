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
 * Where a block is drawn on its grid. Places are transforms, so what makes room slides without a new layout, and no
 * variables of the block, which everything in it would have to take over.
 */
export const placeStyle = (cell: number, { w, h }: Size) => ({
  width: length(w),
  height: length(h),
  transform: `translate(${cells(columnOf(cell))}, ${cells(rowOf(cell))})`,
})
