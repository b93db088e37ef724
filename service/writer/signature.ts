import type { Scene } from './scene.ts'

/** How models write a name before what somebody says. A longer form stands before those that it begins with. */
const signaturesOf = (name: string) => [
  ...['：', ':'].flatMap((colon) => [
    `**${name}**${colon}`,
    `**${name}${colon}**`,
    `【${name}】${colon}`,
    `[${name}]${colon}`,
    `${name}${colon}`,
  ]),
  `【${name}】`,
]

const calledAs = (name: string) => [`**${name}**`, name]
/** "（笑）：" between a name and what is said. */
const direction = /^([（(][^（）()\n]{1,20}[)）])[：:]/
const directionBegun = /^[（(][^（）()\n]{0,20}[)）]?$/

/** A text without the name before it, but with what its speaker does; undefined when it has none. */
function withoutName(text: string, name: string): string | undefined {
  const signature = signaturesOf(name).find((one) => text.startsWith(one))
  if (signature) return text.slice(signature.length)
  const rest = calledAs(name).flatMap((called) => (text.startsWith(called) ? text.slice(called.length) : []))
  return rest.find((one) => direction.test(one))?.replace(direction, '$1')
}

/** Whether more text could complete a name. */
const isNameBegun = (text: string, name: string) =>
  signaturesOf(name).some((signature) => signature !== text && signature.startsWith(text)) ||
  calledAs(name).some((called) => text.startsWith(called) && directionBegun.test(text.slice(called.length)))

/**
 * For a reply in pieces: gives what may be shown of each, without the "name：" that models like to put before what a
 * character says. Only a reply that begins with it loses it on later lines, too: elsewhere it may belong to a dialogue.
 */
export function signatureFilter(name: string) {
  let held = ''
  let place: 'start' | 'signed' | 'within' = 'start'
  let isSigned: boolean | undefined

  function pass() {
    const text = held
    held = ''
    return text
  }

  function take(piece: string): string {
    if (isSigned === false) return piece
    let said = ''
    held += piece
    while (held) {
      if (place === 'start') {
        if (isNameBegun(held, name)) break
        const text = withoutName(held, name)
        isSigned ??= text !== undefined
        if (!isSigned) return said + pass()
        held = text ?? held
        place = text === undefined ? 'within' : 'signed'
      } else if (place === 'signed') {
        held = held.trimStart()
        if (held) place = 'within'
      } else {
        const end = held.indexOf('\n') + 1
        if (!end) return said + pass()
        said += held.slice(0, end)
        held = held.slice(end)
        place = 'start'
      }
    }
    return said
  }
  return { take, rest: pass }
}

export async function* unsignedPieces(pieces: AsyncIterable<string>, name: string): AsyncGenerator<string> {
  const { take, rest } = signatureFilter(name)
  for await (const piece of pieces) {
    const said = take(piece)
    if (said) yield said
  }
  const last = rest()
  if (last) yield last
}

/** A whole text without the name before it and without the quotation marks that some models put around what is said. */
export function unsigned(text: string, name: string): string {
  const { take, rest } = signatureFilter(name)
  return (take(text) + rest()).trim().replace(/^["“「]([^"“”「」]*)["”」]$/, '$1')
}

/** What a group's member says itself: some models go on with the answers of the others, each after a name. */
export function ownLines(text: string, { group }: Pick<Scene, 'group'>): string {
  const lines = text.split('\n')
  const others = group?.members ?? []
  const end = lines.findIndex((line) =>
    others.some(({ name }) => withoutName(line.trim(), name) !== undefined),
  )
  return end > 0 ? lines.slice(0, end).join('\n').trimEnd() : text
}
