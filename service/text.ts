/** Cuts by code points, so that no surrogate pair is split. */
export const firstCharacters = (text: string, count: number) => Array.from(text).slice(0, count).join('')

/** The lines that aren't blank, each trimmed. */
export const filledLines = (text: string) =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)

/** What a model that has read "name：words" tends to put before its own message. */
export const speakerPrefixes = (name: string) => [`${name}：`, `${name}:`]

export const withoutSpeaker = (text: string, name: string) =>
  speakerPrefixes(name).some((prefix) => text.startsWith(prefix))
    ? text.slice(name.length + 1).trimStart()
    : text
