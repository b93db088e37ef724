// A chat saved as a web page. Nothing of it is ever shown as markup: only its text is taken.
import { breathe } from '../breathe.ts'
import { addMessage, type Message, momentOf, OTHER, SELF, speakerOf, unreadable } from './conversation.ts'
import { growingText } from './growingText.ts'

const PIECE = 32 * 1024
const DEEPEST = 2000
/** Of one element, whose attributes are all held until it is complete. */
const MOST_ATTRIBUTES = 1000
const blocks = /^(p|div|br|li|tr|h[1-6]|section|article|blockquote|pre|dt|dd|hr)$/

/** What an element is, by the words in its class. */
const parts = [
  ['speaker', /\b(sender|author|speaker|nick|nickname|username|name)\b/],
  ['time', /\b(time|timestamp|date)\b/],
  ['words', /\b(text|content|bubble)\b/],
] as const
const ownSide = /\b(right|self|me|mine|sent|outgoing|user)\b/
const otherSide = /\b(left|other|received|incoming|assistant)\b/

interface Element {
  part?: (typeof parts)[number][0] | 'script' | 'hidden'
  side?: string
  /** Whether the part begins with this element, and not with one around it. */
  opensPart?: boolean
}

function elementOf(tag: string, classes: string, outer: Element): Element {
  if (tag === 'script') return { part: 'script' }
  if (tag === 'style' || tag === 'title' || outer.part === 'hidden') return { part: 'hidden' }
  const part = parts.find(([, pattern]) => pattern.test(classes))?.[0]
  const side = ownSide.test(classes) ? SELF : otherSide.test(classes) ? OTHER : outer.side
  return { part: part ?? outer.part, side, opensPart: Boolean(part) }
}

/** The messages as far as class names tell them, the visible text, and the scripts, where some pages keep their data. */
export async function readPage(html: string) {
  const { Parser } = await import('htmlparser2')
  const open: Element[] = []
  const messages: Message[] = []
  const scripts: string[] = []
  const held = { speaker: growingText(), time: growingText(), words: growingText() }
  let speaker = ''
  let at: number | undefined
  const text = growingText()
  let attributeCount = 0
  const tooComplex = () => unreadable('文件的结构太复杂，读不了')

  function closePart({ part, side }: Element) {
    if (part !== 'speaker' && part !== 'time' && part !== 'words') return
    const said = held[part].toString().trim()
    held[part] = growingText()
    if (part === 'speaker') speaker = speakerOf(said.replace(/[:：]$/, '')) || speaker
    if (part === 'time') at = momentOf(said) ?? at
    if (part === 'words') {
      const who = side === SELF ? SELF : speaker || side
      if (who && said) addMessage(messages, { speaker: who, content: said, at })
      if (side && said) speaker = ''
    }
  }

  const parser = new Parser({
    onopentagname() {
      attributeCount = 0
    },
    onattribute() {
      if (++attributeCount > MOST_ATTRIBUTES) throw tooComplex()
    },
    onopentag(tag, attributes) {
      const classes = (attributes.class ?? '').slice(0, 200).replaceAll('_', ' ')
      const element = elementOf(tag, classes, open.at(-1) ?? {})
      if (open.push(element) > DEEPEST) throw tooComplex()
      if (tag === 'script') scripts.push('')
      if (tag === 'br' && element.part === 'words') held.words.add('\n')
      if (blocks.test(tag) || tag === 'td') text.add(tag === 'td' ? ' ' : '\n')
    },
    ontext(piece) {
      const { part } = open.at(-1) ?? {}
      if (part === 'script') scripts.push(`${scripts.pop()}${piece}`)
      if (part === 'script' || part === 'hidden') return
      if (part) held[part].add(piece)
      text.add(piece)
    },
    onclosetag(tag) {
      const element = open.pop()
      if (element?.opensPart) closePart(element)
      if (blocks.test(tag) && tag !== 'br') text.add('\n')
    },
  })
  for (let start = 0; start < html.length; start += PIECE) {
    parser.write(html.slice(start, start + PIECE))
    await breathe()
  }
  parser.end()
  return { messages, text: text.toString(), scripts }
}
