/**
 * For a reply in pieces: gives what may be shown of each, without the "name：" that models like to put before what a
 * character says. Only a reply that begins with it loses it on later lines, too: elsewhere it may belong to a dialogue.
 */
export function signatureFilter(name: string) {
  // A longer one stands before those that it begins with
  const signatures = [
    ...['：', ':'].flatMap((colon) => [
      `**${name}**${colon}`,
      `**${name}${colon}**`,
      `【${name}】${colon}`,
      `[${name}]${colon}`,
      `${name}${colon}`,
    ]),
    `【${name}】`,
  ]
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
