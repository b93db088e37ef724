/**
 * Gives mood words a face, with a neutral one for unknown words, and shortens the dates of
 * letters.
 */
const faces = new Map(
  Object.entries({
    开心: '😊',
    平静: '😐',
    焦虑: '😰',
    低落: '😢',
    很好: '😄',
    不错: '🙂',
    有点焦虑: '😰',
    不太好: '😞',
  }),
)

export const diaryFace = (mood: string) => faces.get(mood) ?? '😐'

/** "2024-05-03 08:00" becomes "5月3日"; a text without a date stays. */
export function letterDate(text = ''): string {
  // Without a match `month` is undefined and the text is returned unchanged. `Number` drops
  // leading zeros, so "05" becomes 5.
  const [, month, day] = /\d{4}-(\d{1,2})-(\d{1,2})/.exec(text) ?? []
  return month ? `${Number(month)}月${Number(day)}日` : text
}
