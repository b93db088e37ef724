/*
 * Pairs each picture-sharing value with an icon, a label and an explanation in Chinese, in a fixed
 * read-only order that a screen can list as it stands.
 */
import type { ImageSharing } from '../../../contract/characters/skill.ts'

interface ImageMode {
  value: ImageSharing
  icon: string
  label: string
  explanation: string
}

/** How readily a character sends pictures, from most to least. */
export const imageModes: readonly ImageMode[] = [
  { value: 'active', icon: '🔄', label: '主动发图', explanation: 'AI 主动配图，像真人聊天一样自然' },
  { value: 'occasional', icon: '📸', label: '偶尔发图', explanation: '场景适合时配图，不频繁' },
  { value: 'passive', icon: '📷', label: '被动响应', explanation: '你要图才出' },
  { value: 'off', icon: '🚫', label: '关闭', explanation: '不发图' },
]
