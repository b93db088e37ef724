import { listOf, oneOf, optionalNumber, optionalText, recordOf, textOf } from '../../../contract/fields.ts'
import type { Rarity, SentPrize } from '../../../contract/play/activities.ts'
import { mediaUrl } from '../pictures.ts'

export interface ActivityPrize extends SentPrize {
  rarity: Rarity
  quote: string
  color: string
  /** The lot that wins nothing, such as "谢谢参与". */
  isBlank?: true
}

/** Where the prize is shown; each place guesses a little differently what the service left out. */
export type PrizeVariant = 'lottery' | 'grid' | 'claw' | 'spinPage'

const panelWords = { epic: /限定|史诗|传说|专属|隐藏/, rare: /稀有|徽章|称号|装扮|皮肤|剧情|语音/ }
const spinPageWords = {
  epic: /限定|史诗|传说|专属|隐藏|徽章/,
  rare: /稀有|称号|装扮|皮肤|剧情|语音|^\s*50\s*积分/,
}

const drawQuotes = {
  epic: '哇……这个我还是第一次见，你运气真好呀。',
  rare: '还不错呢，这个挺适合你的！',
  common: '',
}
const clawQuotes = {
  epic: '哇……这个我第一次见，你的准头也太好了吧。',
  rare: '抓得漂亮，这个玩具很适合你！',
  common: '',
}

/** The first row that fits wins. A row with a third member holds only for the claw machine, or only for the draws. */
const icons: [words: RegExp, icon: string, only?: 'claw' | 'draws'][] = [
  [/积分|金币|coin/i, '💰'],
  [/徽章|勋章/, '🏅'],
  [/称号|头衔/, '👑'],
  [/装扮|皮肤|服装/, '👗'],
  [/剧情|故事/, '📖', 'draws'],
  [/语音|声音/, '🎵', 'draws'],
  [/表情|贴纸/, '😆', 'draws'],
  [/谢谢|感谢|再接再厉/, '🍀'],
  [/熊/, '🧸', 'claw'],
  [/兔/, '🐰', 'claw'],
  [/猫/, '🐱', 'claw'],
  [/狗|犬/, '🐶', 'claw'],
]

function iconFor(name: string, variant: PrizeVariant) {
  const place = variant === 'claw' ? 'claw' : 'draws'
  return icons.find(([words, , only = place]) => only === place && words.test(name))?.[1] ?? '🎁'
}

function rarityFor(name: string, variant: PrizeVariant): Rarity {
  const words = variant === 'spinPage' ? spinPageWords : panelWords
  if (words.epic.test(name)) return 'epic'
  return words.rare.test(name) ? 'rare' : 'common'
}

export function normalizePrize(value: unknown, variant: PrizeVariant): ActivityPrize {
  const sent = recordOf(value)
  const name = textOf(sent.name)
  const isWheel = variant === 'lottery' || variant === 'spinPage'
  const guarantee = Boolean(sent.guarantee)
  const ownRarity = oneOf(sent.rarity, ['common', 'rare', 'epic']) ?? rarityFor(name, variant)
  const rarity = isWheel && guarantee && ownRarity === 'common' ? 'rare' : ownRarity
  const prize = {
    name,
    type: optionalText(sent.type) ?? 'none',
    rarity,
    icon: variant === 'spinPage' ? undefined : (optionalText(sent.icon) ?? iconFor(name, variant)),
    quote: optionalText(sent.quote) ?? (variant === 'claw' ? clawQuotes : drawQuotes)[rarity],
    color: textOf(sent.color),
    // The lottery panel lists the odds, and must not make up any
    probability: optionalNumber(sent.probability) ?? (variant === 'lottery' ? undefined : 0),
    desc: textOf(sent.desc),
    guarantee,
    ...(sent.type === 'none' && ({ isBlank: true } as const)),
  }
  return isWheel
    ? prize
    : { ...sent, ...prize, image: mediaUrl(textOf(sent.image)), is_button: Boolean(sent.is_button) }
}

export const prizesOf = (value: unknown, variant: PrizeVariant) =>
  listOf(value, (sent) => normalizePrize(sent, variant))

export const guaranteeName = (prizes: ActivityPrize[]) =>
  prizes.find(({ guarantee }) => guarantee)?.name || '稀有奖品'

/** A label that fits a segment or a cell. */
export const cutName = (name: string, longest: number) =>
  name.length > longest ? `${name.slice(0, longest)}…` : name
