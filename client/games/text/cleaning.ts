// Models decorate their texts with emoji and headings that the cards draw themselves.

const pictures = /[\u{1F300}-\u{1FAFF}\u2600-\u27BF]|\uFE0F/gu
/**
 * The pattern takes out emoji and variation selectors but not the zero-width joiners between them,
 * so those need a second pass or they would stay in the text unseen.
 */
const withoutEmoji = (text: string) => text.replace(pictures, '').replaceAll('\u200D', '')
const singleSpaced = (text: string) => text.replace(/[ \t]{2,}/g, ' ')

export const displayText = (text: string) =>
  text
    .replace(pictures, '')
    .replace(/[\u2B00-\u2BFF]/g, '')
    .replace(/\s+/g, ' ')
    .trim()

/**
 * With age 12, "【12岁】 你好" becomes "你好". An age of 0 leaves such a tag in place.
 */
export function bubbleText({ text, age }: { text: string; age: number }) {
  const plain = singleSpaced(withoutEmoji(text))
  return (age ? singleSpaced(plain.replace(/【 ?\d{1,3} ?岁 ?】 ?/, '')) : plain).trim()
}

export function decisionText(text: string) {
  const lines = text.split('\n')
  return withoutEmoji(lines.slice(lines[0]?.includes('抉择点') ? 1 : 0).join('\n')).trim()
}
