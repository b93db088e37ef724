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

/**
 * For a reply in pieces: gives what may be shown of each, without the "name：" that models like to put before what a
 * character says. Only a reply that begins with it loses it on later lines, too: elsewhere it may belong to a dialogue.
 */
export function signatureFilter(name: string) {
  const signatures = signaturesOf(name)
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
        if (signatures.some((signature) => signature !== held && signature.startsWith(held))) break
        const signature = signatures.find((one) => held.startsWith(one))
        isSigned ??= signature !== undefined
        if (!isSigned) return said + pass()
        held = held.slice(signature?.length ?? 0)
        place = signature ? 'signed' : 'within'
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
  const signatures = (group?.members ?? []).flatMap(({ name }) => signaturesOf(name))
  const end = lines.findIndex((line) => signatures.some((signature) => line.trim().startsWith(signature)))
  return end > 0 ? lines.slice(0, end).join('\n').trimEnd() : text
}
