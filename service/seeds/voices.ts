/*
 * Fills the store with a fixed set of ready-made voices. The entries are plain data, and the one
 * function hands them to the store one after another. In each entry `desc` inside `sound` repeats
 * `intro` word for word, so a change to one text belongs in the other too.
 */
import type { Service } from '../service.ts'
import { type NewVoice, voices } from '../store/characters/voices.ts'

/** The public voices of a first start, the oldest first. */
const firstVoices: NewVoice[] = [
  {
    id: 'voice_bookshop',
    type: 'clone',
    name: '旧书店老板',
    intro: '成熟、略带沙哑的男声，说话不紧不慢',
    downloads: 37,
    sound: {
      variant: 'm4',
      pitch: 38,
      rate: 172,
      modelVoice: 'onyx',
      desc: '成熟、略带沙哑的男声，说话不紧不慢',
    },
  },
  {
    id: 'voice_senior',
    type: 'clone',
    name: '图书馆学姐',
    intro: '冷静又温柔的女声，咬字很轻',
    downloads: 64,
    sound: { variant: 'f1', pitch: 48, rate: 195, modelVoice: 'sage', desc: '冷静又温柔的女声，咬字很轻' },
  },
  {
    id: 'voice_courtside',
    type: 'clone',
    name: '球场边的他',
    intro: '活泼的少年音，总像刚跑完步',
    downloads: 21,
    sound: { variant: 'm7', pitch: 88, rate: 250, modelVoice: 'echo', desc: '活泼的少年音，总像刚跑完步' },
  },
  {
    id: 'voice_radio',
    type: 'voice_design',
    name: '深夜电台',
    intro: '低沉、磁性的男声，适合睡前听',
    downloads: 128,
    sound: { variant: 'm1', pitch: 22, rate: 168, modelVoice: 'onyx', desc: '低沉、磁性的男声，适合睡前听' },
  },
  {
    id: 'voice_catnap',
    type: 'voice_design',
    name: '午后的猫',
    intro: '慵懒的御姐音，尾音拖得长长的',
    downloads: 86,
    sound: {
      variant: 'f4',
      pitch: 34,
      rate: 165,
      modelVoice: 'shimmer',
      desc: '慵懒的御姐音，尾音拖得长长的',
    },
  },
  {
    id: 'voice_soda',
    type: 'voice_design',
    name: '橘子汽水',
    intro: '甜美、俏皮的少女音，带一点笑意',
    downloads: 53,
    sound: {
      variant: 'f5',
      pitch: 78,
      rate: 240,
      modelVoice: 'coral',
      desc: '甜美、俏皮的少女音，带一点笑意',
    },
  },
]

/**
 * Adds the voices in the order of the list, so the order of the entries above is also the order of
 * their times.
 */
export function seedVoices({ store, now }: Service) {
  // The clock is read anew for each voice, so a later entry never depends on a time taken before
  // the loop.
  for (const voice of firstVoices) store.use(voices).add(null, voice, now())
}
