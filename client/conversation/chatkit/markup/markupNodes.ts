import { safeAddress } from '../../../kit/addresses.ts'

type Check = (value: string) => boolean

const anyValue = () => true
/** Any other class could dress a message up as a button or a dialog of the app. */
const isChatClass = (name: string) => /^chat-(?:code|image-away|image-block|image-inline|sticker)$/.test(name)
/** Browsers drop tabs and line breaks from an address and read "\" as "/", so such a path can name another host. */
const isAddressOf = (kind: 'picture' | 'link') => (address: string) =>
  safeAddress(address.replace(/[\t\n\r]/g, '').replaceAll('\\', '/'), kind) !== undefined

/** The elements that a message may hold, each with the attributes it may have. */
const elements = new Map<string, Record<string, Check>>([
  ['a', { href: isAddressOf('link') }],
  ['br', {}],
  ['code', {}],
  ['em', {}],
  ['i', {}],
  ['img', { alt: anyValue, class: isChatClass, loading: anyValue, src: isAddressOf('picture') }],
  ['pre', { class: isChatClass }],
  ['span', { class: isChatClass, 'data-preview': isAddressOf('picture') }],
  ['strong', {}],
])
const leaves = new Set(['br', 'img'])

/** Far more than the renderers nest. Thousands of levels would crash the page's layout. */
const DEEPEST = 16

// Without the "\b" a long tag name that never ends would be tried at every length
const tokens = /<(\/?)([a-z]+)\b([^<>]*)>|[^<]+|</g

const unescapeText = (text: string) => text.replace(/&#(\d\d);/g, (_, code) => String.fromCharCode(code))

function createElement(tag: string, written: string, checks: Record<string, Check>) {
  const element = document.createElement(tag)
  const given = new Map(
    Array.from(written.matchAll(/ ([a-z-]+)="([^"]*)"/g), ([, name, value]) => [name, value]),
  )
  // In the table's order: an image must know that it is lazy before it gets its address
  for (const [name, isAllowed] of Object.entries(checks)) {
    const escaped = given.get(name)
    if (escaped === undefined) continue
    const value = unescapeText(escaped)
    if (isAllowed(value)) element.setAttribute(name, value)
  }
  if (tag === 'a') {
    // A link never replaces the app, nor gets hold of its window
    element.setAttribute('target', '_blank')
    element.setAttribute('rel', 'noopener')
  }
  return element
}

/**
 * Builds the nodes for what `writeMarkup` wrote, and sanitizes it in case a renderer is tricked. The browser's HTML parser
 * never sees the text: only the elements, attributes and kinds of address listed above can be created.
 */
export function markupNodes(markup: string): DocumentFragment {
  const root = document.createDocumentFragment()
  const open: Element[] = []
  for (const [token, closing, tag, written = ''] of markup.matchAll(tokens)) {
    const parent = open.at(-1) ?? root
    if (!tag) parent.append(unescapeText(token))
    else if (closing) {
      if (open.at(-1)?.localName === tag) open.pop()
    } else {
      const checks = elements.get(tag)
      if (!checks || open.length >= DEEPEST) continue
      const element = parent.appendChild(createElement(tag, written, checks))
      if (!leaves.has(tag)) open.push(element)
    }
  }
  return root
}
