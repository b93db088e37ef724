/** Cuts by code points, so that no surrogate pair is split. */
export const firstCharacters = (text: string, count: number) => Array.from(text).slice(0, count).join('')

/** The lines that aren't blank, each trimmed. */
export const filledLines = (text: string) =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
