const PREFIX = '/api/image/generated/'
const isSeparator = (char: string) => /[ \t\r\n`'"<>]/.test(char)
const isPathChar = (char: string) => /[\w./-]/.test(char)
const isPictureEnding = (ending: string) => /\.(?:png|jpe?g|webp|gif)$/i.test(ending)

/** Reads a path that blanks, quotes or line breaks may have broken. Answers it with the place behind it. */
function readPath(text: string, start: number): [path: string, end: number] {
  let path = PREFIX
  let ending = ''
  let isComplete = false
  let at = start + PREFIX.length
  for (; at < text.length; at++) {
    const char = text.charAt(at)
    if (isPathChar(char)) {
      path += char
      ending = (ending + char).slice(-5)
      isComplete ||= isPictureEnding(ending)
    } else if (!isSeparator(char)) {
      break
    } else if (isComplete) {
      while (at < text.length && isSeparator(text.charAt(at))) at++
      break
    }
  }
  return [path, at]
}

/**
 * Models write the addresses of drawn pictures bare and often in pieces. Each becomes a markdown picture; one that stands
 * in markdown already is left alone.
 */
export function repairGeneratedImagePaths(text: string): string {
  let repaired = ''
  let at = 0
  for (;;) {
    const start = text.indexOf(PREFIX, at)
    if (start < 0) return repaired + text.slice(at)
    if (text.startsWith('](', start - 2)) {
      repaired += text.slice(at, start + PREFIX.length)
      at = start + PREFIX.length
      continue
    }
    let end = start
    while (end > at && isSeparator(text.charAt(end - 1))) end--
    const [path, next] = readPath(text, start)
    repaired += text.slice(at, end)
    if (path !== PREFIX) repaired += `![img](${path})`
    at = next
  }
}
