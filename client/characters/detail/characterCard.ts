import { recordOf, textOf } from '../../../contract/fields.ts'
import { DAY_MS, toMillis } from '../../kit/time.ts'

/** What the header of the detail page shows of a character. */
export interface CharacterCard {
  name: string
  avatar: string
  selfDescription: string
  createdAt: unknown
}

/** Takes over what a list entry or the meta holds. Later records win, except for the self-description. */
export function withRecord(card: CharacterCard, record: unknown): CharacterCard {
  const { name, avatarImage, avatar, signature, bio, created_at, createdAt } = recordOf(record)
  return {
    name: textOf(name) || card.name,
    avatar: textOf(avatarImage) || textOf(avatar) || card.avatar,
    selfDescription: card.selfDescription || textOf(signature) || textOf(bio),
    createdAt: created_at || createdAt || card.createdAt,
  }
}

export function relationshipLabel(affinity: number): string {
  if (affinity >= 2000) return '离不开'
  if (affinity >= 1000) return '很熟'
  return affinity >= 500 ? '聊得来' : '刚认识'
}

/** Whole days since the creation time; undefined when it is no date. */
export function daysKnown(createdAt: unknown, now: number): number | undefined {
  const since = toMillis(createdAt)
  return since ? Math.max(0, Math.floor((now - since) / DAY_MS)) : undefined
}

const LONGEST_LINE = 24

/** The text may come from a model: headings, lists and its remarks to the user are no self-description. */
const unfitLines = [
  /^[#*>-]/,
  /的人物性格$/,
  /暂无有效内容|暂无内容|无有效内容|未提取到/,
  /这段记录|待补充|我可以继续|无法|分析如下|综上所述/,
  /^(?:人物设定|角色设定|人设|性格|背景)$/,
  /[您请可以如果建议希望]/,
  /[:：]$/,
]

export function selfDescriptionLine(text: string): string | undefined {
  return text
    .split('\n')
    .map((line) => line.trim())
    .find((line) => line && line.length <= LONGEST_LINE && !unfitLines.some((unfit) => unfit.test(line)))
}
