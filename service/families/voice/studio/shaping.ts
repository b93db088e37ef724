import { createHash } from 'node:crypto'
import { clamp } from '../../../numbers.ts'
import type { Voice } from '../presets.ts'

/** What can be told of a voice without a speech model. */
export interface Traits {
  isMale: boolean
  hertz: number
  /** The local synthesizer's rate. */
  rate: number
}

/** The measured pitch of the two variants in Hz, at the synthesizer's settings 0, 25, 50, 75 and 100. */
const male = { variant: 'm3', steps: [64, 77, 95, 125, 163] }
const female = { variant: 'f3', steps: [130, 154, 187, 237, 314] }

const within = (value: number, least: number, most: number) => Math.round(clamp(value, least, most))

function pitchSetting(steps: number[], hertz: number) {
  const step = within(steps.filter((measured) => measured <= hertz).length - 1, 0, steps.length - 2)
  const [low = 0, high = 0] = steps.slice(step)
  return within(25 * (step + (hertz - low) / (high - low)), 0, 99)
}

function modelVoiceOf({ isMale, hertz }: Traits) {
  if (isMale) return hertz < 90 ? 'onyx' : hertz < 115 ? 'ash' : 'echo'
  if (hertz < 180) return hertz < 155 ? 'sage' : 'shimmer'
  return hertz < 230 ? 'nova' : 'coral'
}

export function voiceWith(traits: Traits, desc: string): Voice {
  const { variant, steps } = traits.isMale ? male : female
  const pitch = pitchSetting(steps, traits.hertz)
  return { variant, pitch, rate: within(traits.rate, 150, 275), modelVoice: modelVoiceOf(traits), desc }
}

/** Words of a description, with the semitones and the rate that they add. */
const wordEffects: [RegExp, number, number][] = [
  [/低音|低沉|浑厚|偏低/, -4, -15],
  [/磁性|沙哑|烟嗓/, -2, -10],
  [/御姐|成熟|稳重|大叔|冷静|知性/, -2.5, -10],
  [/老人|爷爷|奶奶|苍老/, -2, -35],
  [/少年|少女|青春|学生/, 3, 10],
  [/甜|可爱|萝莉|奶音|孩/, 3.5, 5],
  [/清亮|明亮|清脆|高音|偏高/, 2, 5],
  [/温柔|治愈|轻声|电台|深夜/, -0.5, -20],
  [/慵懒|慢|舒缓/, -1, -35],
  [/活泼|俏皮|元气|快|东北/, 1, 30],
]

function traitsOf(desc: string): Traits {
  const isMale = /男|少年|叔|哥|弟|爷|先生|低音炮/.test(desc) && !/女|姐|妹/.test(desc)
  const effects = wordEffects.filter(([words]) => words.test(desc))
  // Descriptions without a known word should still sound apart
  const [pitchShift = 0, rateShift = 0] = createHash('sha256').update(desc).digest()
  const semitones = effects.reduce((sum, [, steps]) => sum + steps, pitchShift / 128 - 1)
  const rate = effects.reduce((sum, [, , more]) => sum + more, 207 + rateShift / 16)
  return { isMale, hertz: (isMale ? 102 : 190) * 2 ** (semitones / 12), rate }
}

/** The same description always gives the same voice, so that what is published sounds like the take that was heard. */
export const designedVoice = (desc: string) => voiceWith(traitsOf(desc), desc)

/** Traits in words, for a speech model or the user. */
export function wordsFor({ isMale, hertz, rate }: Traits) {
  const height = hertz / (isMale ? 102 : 190)
  const pitch = height < 0.9 ? '音调偏低' : height > 1.12 ? '音调偏高' : '音调适中'
  const pace = rate < 200 ? '语速偏慢' : rate > 230 ? '语速偏快' : '语速适中'
  return [isMale ? '男声' : '女声', pitch, pace]
}

/** Stands in for a model's rewriting: names the traits that the description implies. */
export const completedDescription = (desc: string) =>
  desc.includes('语速') ? desc : [desc, ...wordsFor(traitsOf(desc)), '咬字自然，像在身边聊天'].join('，')
