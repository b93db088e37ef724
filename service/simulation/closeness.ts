import { relationshipLevels } from '../../contract/characters/life.ts'

/** The affinity at which each level begins. From 100 to 2000 these are the steps of the client's own descriptions. */
export const levelStarts = { 陌生: 0, 认识: 20, 熟悉: 100, 朋友: 500, 好友: 1000, 亲密: 2000, 挚爱: 3000 }

const emojis = ['👋', '🙂', '😊', '🤝', '💛', '💗', '❤️']
const starts = relationshipLevels.map((level) => levelStarts[level])

/** The level of an affinity, with the progress within that level and over all of them. */
export function closenessOf(affinity: number) {
  const place = starts.findLastIndex((start) => affinity >= start)
  const [from = 0, next] = starts.slice(place)
  const progress = next === undefined ? 1 : (affinity - from) / (next - from)
  return {
    level: relationshipLevels[place],
    emoji: emojis[place],
    progress,
    total_progress: Math.min(1, (place + progress) / (starts.length - 1)),
  }
}
