import { safeAddress } from '../../../kit/addresses.ts'
import { isLink } from './markupRules.ts'

const containers = new Set(['a', 'code', 'em', 'i', 'pre', 'span', 'strong'])
const leaves = new Set(['br', 'img'])

const anyValue = () => true
const isPicture = (address: string) => safeAddress(address, 'picture') !== undefined
const attributes = new Map<string, (value: string) => boolean>([
  ['alt', anyValue],
  ['class', anyValue],
  ['data-preview', isPicture],
  ['href', isLink],
  ['loading', anyValue],
  ['rel', anyValue],
  ['src', isPicture],
  ['target', anyValue],
])

const tokens = /<(\/?)([a-z]+)([^<>]*)>|[^<]+|</g

const unescapeText = (text: string) => text.replace(/&#(\d\d);/g, (_, code) => String.fromCharCode(code))

function createElement(tag: string, written: string) {
  const element = document.createElement(tag)
  for (const [, name = '', escaped = ''] of written.matchAll(/ ([a-z-]+)="([^"]*)"/g)) {
    const value = unescapeText(escaped)
    if (attributes.get(name)?.(value)) element.setAttribute(name, value)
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
    } else if (containers.has(tag)) open.push(parent.appendChild(createElement(tag, written)))
    else if (leaves.has(tag)) parent.append(createElement(tag, written))
  }
  return root
}
