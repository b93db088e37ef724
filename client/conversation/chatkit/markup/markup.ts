import { escapeMarkup } from '../../../kit/addresses.ts'
import { AWAY_PICTURE } from '../../../shell/ownPictures.ts'

/** The markup in message text. `inner` is text that can contain further pieces. */
export type Piece =
  | { kind: 'strong' | 'emphasis' | 'action'; inner: string }
  | { kind: 'plain' | 'code' | 'block'; text: string }
  /** One that is `away` is fetched only when it is tapped. */
  | { kind: 'picture'; address: string; isAway?: boolean }
  | { kind: 'sticker'; address: string; name: string }
  | { kind: 'link'; address: string; inner: string }

/** Matches one kind of markup. The match is replaced by what `make` returns: a piece, or text for the later rules. */
export interface MarkupRule {
  pattern: RegExp
  /** The character with which every match ends. */
  end?: string
  make: (found: string, ...groups: string[]) => Piece | string
}

type Replacer = (found: string, ...groups: string[]) => string

/**
 * A global replace for patterns that end with `end`. The text after the last such character can't hold a match and is
 * skipped: searching it from every position would take quadratic time and freeze the page on a long hostile text.
 */
export function replaceEnded(text: string, pattern: RegExp, end: string, make: Replacer): string {
  const rest = text.lastIndexOf(end) + 1
  return text.slice(0, rest).replace(pattern, make) + text.slice(rest)
}

export const markdownPicture = /!\[([^[\]]+)\]\(([^)]*)\)/g

/** Delimits the index of a piece that was taken out of the text. */
const MARK = '\ufffc'

const tags = { strong: 'strong', emphasis: 'em', action: 'i', code: 'code' } as const

/**
 * Turns message text into a bubble's HTML. The text is untrusted (models, other users, imported files), so it is parsed
 * into pieces first, and HTML is produced only in the last step, with every part escaped.
 */
export function writeMarkup(text: string, rules: MarkupRule[]): string {
  const pieces: Piece[] = []

  const read = (part: string, { pattern, end, make }: MarkupRule) => {
    const replace = (found: string, ...more: unknown[]) => {
      // The capture groups are followed by the match offset and the whole text
      const groups = more.slice(
        0,
        more.findIndex((value) => typeof value === 'number'),
      )
      const made = make(found, ...groups.map((group) => (typeof group === 'string' ? group : '')))
      return typeof made === 'string' ? made : `${MARK}${pieces.push(made) - 1}${MARK}`
    }
    return end ? replaceEnded(part, pattern, end, replace) : part.replace(pattern, replace)
  }

  const write = (part: string): string => {
    let before: Piece | undefined
    return part
      .split(MARK)
      .map((words, place) => {
        const piece = place % 2 ? pieces[Number(words)] : undefined
        // A block piece already ends its line
        const isNewLine = before?.kind === 'block' || before?.kind === 'picture'
        before = piece
        if (piece) return draw(piece)
        return escapeMarkup(isNewLine ? words.replace(/^\n/, '') : words).replaceAll('\n', '<br>')
      })
      .join('')
  }

  const draw = (piece: Piece): string => {
    switch (piece.kind) {
      case 'plain':
        return escapeMarkup(piece.text)
      case 'block':
        return `<pre class="chat-code"><code>${escapeMarkup(piece.text)}</code></pre>`
      case 'code':
        return `<code>${escapeMarkup(piece.text)}</code>`
      case 'picture': {
        const address = escapeMarkup(piece.address)
        const inner = piece.isAway
          ? `<span class="chat-image-away">${AWAY_PICTURE}</span>`
          : `<img class="chat-image-inline" src="${address}" alt="" loading="lazy">`
        return `<span class="chat-image-block" data-preview="${address}">${inner}</span>`
      }
      case 'sticker':
        return `<img class="chat-sticker" src="${escapeMarkup(piece.address)}" alt="${escapeMarkup(piece.name)}">`
      case 'link':
        return `<a href="${escapeMarkup(piece.address)}" target="_blank" rel="noopener">${write(piece.inner)}</a>`
      default:
        return `<${tags[piece.kind]}>${write(piece.inner)}</${tags[piece.kind]}>`
    }
  }

  let rest = text.replaceAll(MARK, '')
  for (const rule of rules) {
    for (const piece of pieces) if ('inner' in piece) piece.inner = read(piece.inner, rule)
    rest = read(rest, rule)
  }
  return write(rest)
}

const refused = /["'<>\\]|&(?:quot|lt|gt|#0*(?:34|39)|#x0*(?:22|27));/i

/** True for an address without markup characters, whether plain or written as character references. */
export const isPlainAddress = (address: string) => !refused.test(address)
