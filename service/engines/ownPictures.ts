// A picture in a reply is fetched without a tap. A persona that a stranger wrote could have the model put the chat into
// its address, so a model's words may show pictures of this service only.

/** Other paths may do something when they are asked for. */
const own = /^\/(?:pictures|api\/(?:files|image|stickers|market\/stickers))\/(?!.*\.\.)[\w./%-]+$/
const whole = /^(?:!\[([^[\]]*)\]\(([^)]*)\)|<img\s[^<>]*>|\[music:[^\]]*\])/i
const source = /\ssrc\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]+))/i
const songWithCover = /^(\[music:[^|]*\|[^|]*\|[^|]*)\|([^|]*)\]$/i
/** What more text may turn into a picture or a song. */
const open =
  /^(?:!(?:\[[^[\]]*(?:\](?:\([^)]*)?)?)?|<(?:img\s[^<>]*|i?m?g?)|\[(?:music:[^\]]*|m?u?s?i?c?:?))$/i
const opening = /^(?:![[<]|<img\s|\[music:)/i
/** No address of ours comes near it. */
const LONGEST = 2000

const isOwn = (address = '') => own.test(address.trim())

function checked([found, words, address]: RegExpExecArray): string {
  // The blank keeps what stands on both sides from becoming a picture
  if (address !== undefined) return isOwn(address) ? found : `${words === 'img' ? '' : words} `
  if (found.startsWith('['))
    return found.replace(songWithCover, (song, start, cover) => (isOwn(cover) ? song : `${start}]`))
  const image = source.exec(found)?.slice(1).find(Boolean)
  return isOwn(image) ? `![img](${image})` : ' '
}

/** What may be shown of the text, and the end that has to wait for more. */
function split(text: string, isEnded: boolean): [shown: string, held: string] {
  let shown = ''
  let rest = text
  for (;;) {
    const start = rest.search(/[!<[]/)
    if (start < 0) return [shown + rest, '']
    shown += rest.slice(0, start)
    rest = rest.slice(start)
    const ahead = rest.slice(0, LONGEST)
    const found = whole.exec(ahead)
    if (!found && !isEnded && ahead.length < LONGEST && open.test(ahead)) return [shown, rest]
    // After the blank, nothing that is taken out of the text later can complete a picture
    shown += found ? checked(found) : rest.charAt(0) + (opening.test(ahead) ? ' ' : '')
    rest = rest.slice(found?.[0].length ?? 1)
  }
}

export const withOwnPictures = (text: string) => split(text, true)[0]

/** The same for a stream, however it is cut. */
export async function* ownPicturesOnly(pieces: AsyncIterable<string>): AsyncGenerator<string> {
  let held = ''
  for await (const piece of pieces) {
    const [shown, rest] = split(held + piece, false)
    held = rest
    if (shown) yield shown
  }
  if (held) yield withOwnPictures(held)
}
