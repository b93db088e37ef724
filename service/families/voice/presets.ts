import type { LocalVoice } from '../../engines/localVoice.ts'

/** A voice for both engines: variant, pitch and rate for the local one, the rest for a speech model. */
export interface Voice extends LocalVoice {
  /** The speech model's name for the nearest voice; `SPEECH_VOICE` speaks when it is missing or refused. */
  modelVoice?: string
  /** How the voice sounds, as an instruction to a speech model. */
  desc: string
}

/** The name of a preset is also its id. */
export const presets = new Map<string, Voice>([
  ['冰糖', { desc: '中文女声 · 清甜明亮', variant: 'f3', pitch: 62, rate: 215, modelVoice: 'nova' }],
  ['晚棠', { desc: '中文女声 · 温柔舒缓', variant: 'f2', pitch: 44, rate: 185, modelVoice: 'shimmer' }],
  ['铃铛', { desc: '中文女声 · 活泼轻快', variant: 'f4', pitch: 92, rate: 245, modelVoice: 'coral' }],
  ['青瓷', { desc: '中文女声 · 低柔知性', variant: 'f1', pitch: 30, rate: 200, modelVoice: 'sage' }],
  ['小川', { desc: '中文男声 · 清爽少年', variant: 'm2', pitch: 72, rate: 232, modelVoice: 'echo' }],
  ['松墨', { desc: '中文男声 · 温润平和', variant: 'm3', pitch: 56, rate: 200, modelVoice: 'ash' }],
  ['远山', { desc: '中文男声 · 低沉稳重', variant: 'm1', pitch: 34, rate: 178, modelVoice: 'onyx' }],
])
