/*
 * Decides which public voices the browse tab lists and derives their labels, tags and decorative
 * numbers. Everything is computed from the voice itself, and what looks random comes from a hash
 * of its id, so it stays the same between renders.
 */
import type { PublicVoice } from '../../../../contract/chat/publicVoice.ts'

export interface BrowseFilters {
  search: string
  isHotFirst: boolean
  isMineOnly: boolean
  type: 'all' | 'clone' | 'voice_design'
}

/** The voices of the browse tab: designed ones before clones, each group in its own order. */
export function visibleVoices(items: PublicVoice[], { search, isHotFirst, isMineOnly, type }: BrowseFilters) {
  const wanted = search.trim().toLowerCase()
  // An empty search matches every voice, since each text includes the empty string.
  const isFound = ({ name, intro }: PublicVoice) =>
    [name, intro].some((text) => text.toLowerCase().includes(wanted))
  const groupOf = (groupType: string) => {
    const group = items.filter(
      (item) => item.type === groupType && isFound(item) && (item.is_mine || !isMineOnly),
    )
    // Sorting in place is harmless here, because `filter` has already made a new array and `items`
    // keeps its order.
    return isHotFirst ? group.sort((one, other) => other.download_count - one.download_count) : group
  }
  const seen = new Set<string>()
  return [...groupOf('voice_design'), ...groupOf('clone')]
    .filter(({ id }) => !seen.has(id) && seen.add(id))
    .filter((item) => item.status === 'ready' && (type === 'all' || item.type === type))
}

export const kindLabel = ({ type, voiceType }: { type?: string; voiceType?: string }) =>
  [type, voiceType].includes('voice_design') ? '设计音色' : '克隆音色'

/**
 * For 'ab' the hash goes from 97 to (97 * 31 + 98) % 997 = 114.
 */
const hashOf = (id: string) =>
  Array.from(id).reduce((hash, char) => (hash * 31 + char.charCodeAt(0)) % 997, 0)

const baseBars = [14, 22, 30, 38, 44, 38, 30, 22, 14, 20, 28, 34, 26]
/**
 * The hash moves all bars together by -6 to +7. A hash of 114 gives 114 % 14 - 6 = -4, so the bar
 * of 14 becomes 10.
 */
const waveBars = (id: string) => baseBars.map((base) => Math.max(8, base + (hashOf(id) % 14) - 6))

/** The heights in pixels of the wave that decorates a card; a voice always has the same one. */
export const publicBars = (id: string) => waveBars(id).map((bar) => Math.round(Math.max(6, bar * 0.55)))
export const shelfBars = (id: string) =>
  waveBars(id)
    .slice(0, 7)
    .map((bar) => Math.round(Math.max(4, bar * 0.5)))

export const heardCount = ({ id, download_count }: PublicVoice) => download_count * 3 + (hashOf(id) % 24) + 6

const styleWords =
  '御姐 温柔 磁性 沙哑 低沉 甜美 慵懒 可爱 清亮 少年 少女 成熟 东北 粤语 低音炮 治愈 活泼 俏皮 冷静 电台'.split(
    ' ',
  )

export const voiceTags = ({ name, intro }: PublicVoice) =>
  styleWords.filter((word) => `${name} ${intro}`.includes(word)).slice(0, 3)
