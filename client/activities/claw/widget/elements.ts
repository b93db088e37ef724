// Labels and messages come from the cloud service, so they only ever become text nodes.
type Attributes = Record<string, string | number>
type Child = Node | string

/**
 * Strings passed to `append` become text nodes, so a label that contains markup shows up as plain
 * characters.
 */
function filled<E extends Element>(element: E, attributes: Attributes, children: Child[]): E {
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value))
  element.append(...children)
  return element
}

/**
 * An empty `className` leaves the class attribute out altogether. A `class` among the attributes
 * would replace `className`, as it is spread later.
 */
export const html = <Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className: string,
  attributes: Attributes = {},
  ...children: Child[]
) =>
  filled(document.createElement(tag), className ? { class: className, ...attributes } : attributes, children)

export const div = (className: string, ...children: Child[]) => html('div', className, {}, ...children)

/**
 * Without a `src` the attribute is left out, so the picture can be created first and get its
 * source later, as the carried toy does.
 */
export const picture = (className: string, src?: string) =>
  html('img', className, { alt: '', draggable: 'false', ...(src && { src }) })

/**
 * The namespace is needed because `document.createElement` would give an unknown HTML element that
 * draws nothing.
 */
export const svg = (tag: string, attributes: Attributes = {}, ...children: Child[]) =>
  filled(document.createElementNS('http://www.w3.org/2000/svg', tag), attributes, children)

const outlines = {
  shield: 'M12 2l8 3v6c0 5-3 9-8 11-5-2-8-6-8-11V5z',
  shieldChecked: 'M12 2l8 3v6c0 5-3 9-8 11-5-2-8-6-8-11V5zM8.5 12l2.5 2.5 4.5-5',
  help: 'M12 2a10 10 0 1 0 .01 0M9 9.5a3 3 0 1 1 4.5 2.5c-1 .6-1.5 1-1.5 2M12 17.5v.01',
  cross: 'M6 6l12 12M18 6L6 18',
  check: 'M4 13l5 5L20 6',
  again: 'M20 12a8 8 0 1 1-3-6.2M18 2v5h-5',
  tray: 'M12 4a4 4 0 1 0 .01 0M3 19h6M15 19h6',
}

/**
 * Hidden from screen readers, so a button that holds nothing but an icon needs an `aria-label` of
 * its own.
 */
export const icon = (name: keyof typeof outlines, size = 14) =>
  svg(
    'svg',
    { class: 'cc-icon', viewBox: '0 0 24 24', width: size, height: size, 'aria-hidden': 'true' },
    svg('path', { d: outlines[name] }),
  )

/** A setter for one style that skips unchanged values, so that a resting element costs nothing. */
export function styleWriter(element: HTMLElement | SVGElement, property: string) {
  // Starts undefined, so the first value is written even if it is an empty string. Changes made to
  // the style elsewhere go unnoticed, so each property should have one writer.
  let written: string | undefined
  return (value: string) => {
    if (value !== written) element.style.setProperty(property, value)
    written = value
  }
}

/** Without the "-0.00" that a value swinging around zero would alternate with. */
export const fixed = (value: number, decimals = 2) => Number(value.toFixed(decimals)).toFixed(decimals)
export const shift = (x: number, y = 0) => `translate(${fixed(x)}px, ${fixed(y)}px)`
export const turn = (degrees: number) => `rotate(${fixed(degrees)}deg)`
/**
 * Three decimals, because a step of 0.01 would already move the edge of a 90 pixel toy by nearly a
 * pixel.
 */
export const scale = (x: number, y: number) => `scale(${fixed(x, 3)}, ${fixed(y, 3)})`
