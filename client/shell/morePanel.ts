/** One row of the "more" sheet. */
export interface MorePanelItem {
  /** Needed by a slide row: its slider is opened by it. */
  key?: string
  label: string
  sub?: string
  /** Anything else, or nothing, is a plain row. */
  type?: 'link' | 'switch' | 'slide'
  /** At the right end; for a slide row also the position of its slider. */
  value?: string | number
  /** Of a switch; undefined while its state isn't known. */
  checked?: boolean
  onClick?: () => void
  onInput?: (event: Event) => void
  min?: number
  max?: number
  slideLabel?: string
  scaleL?: string
  scaleR?: string
}

export interface MorePanelHero {
  avatarImage?: string
  name: string
  sign: string
  /** Such as how long the user has known the character. */
  days: string
}

/** Callers show texts such as "20 轮"; the slider stands at the number in it. */
export function sliderPosition({ value, min = 0 }: MorePanelItem): number {
  const found = /-?\d+(\.\d+)?/.exec(String(value ?? ''))
  return found ? Number(found[0]) : min
}
