/**
 * Describes the toys of the claw machine and supplies a default set. The `toy` key ties everything
 * together: the pile carries it, and `TOY_META` finds the label and the accent by it.
 */
export interface ToyMeta {
  label: string
  accent: string
}

export interface Toy extends ToyMeta {
  toy: string
  /** The base width in pixels. */
  w: number
}

/**
 * The width that `layoutToyPile` gives a target that isn't in its list of toys.
 */
export const DEFAULT_WIDTH = 84
export const DEFAULT_ACCENT = '#8a6a3f'

export const DEFAULT_TOYS: Toy[] = [
  { toy: 'duck', w: 96, label: 'yellow duck', accent: '#E8A33D' },
  { toy: 'bear', w: 92, label: 'teddy bear', accent: '#C98A4B' },
  { toy: 'panda', w: 86, label: 'panda', accent: '#52525B' },
  { toy: 'bunny', w: 78, label: 'bunny', accent: '#E58AB0' },
  { toy: 'dino', w: 92, label: 'dinosaur', accent: '#5CA86A' },
  { toy: 'penguin', w: 84, label: 'penguin', accent: '#3F4854' },
  { toy: 'fox', w: 80, label: 'fox', accent: '#DD7A3D' },
  { toy: 'frog', w: 76, label: 'frog', accent: '#69A85C' },
  { toy: 'whale', w: 90, label: 'whale', accent: '#5A93C9' },
  { toy: 'cat', w: 74, label: 'cat', accent: '#B08D57' },
  { toy: 'puppy', w: 72, label: 'puppy', accent: '#A1785A' },
  { toy: 'unicorn', w: 82, label: 'unicorn', accent: '#B287D8' },
]

/**
 * Built from `DEFAULT_TOYS` without the widths; a toy from elsewhere has no entry here.
 */
export const TOY_META: Record<string, ToyMeta> = Object.fromEntries(
  DEFAULT_TOYS.map(({ toy, label, accent }) => [toy, { label, accent }]),
)
