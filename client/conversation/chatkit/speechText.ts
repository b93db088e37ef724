/** The spoken part of a reply: no stage directions, no rows of dots, no emoji or other symbols. */
export function cleanTtsText(text: string): string {
  return text
    .replace(/[（(【[][^（(【[）)】\]]{0,40}[）)】\]]/g, '')
    .replace(/\*[^*]{0,30}\*/g, '')
    .replace(/[.。·…]{2,}/g, '')
    .replace(/[^\u4e00-\u9fffA-Za-z0-9\s，。！？、；：「」《》·—,.;:!?\-"']/g, '')
    .replace(/\s+/g, ' ')
    .trim()
}
