/** Pictures and tunes that come with the client, for characters to send. */
export const pictures = {
  'rain-window': '雨夜的窗',
  umbrella: '架子上的一把伞',
  tickets: '一叠旧车票',
  croissants: '刚出炉的可颂',
  cat: '趴着的橘猫',
  dawn: '凌晨四点的街',
  book: '摊开在修复台上的旧书',
  tea: '一壶茶',
  plum: '窗外的梅枝',
  sea: '傍晚的海',
  train: '夜车的窗',
  microphone: '立在草地里的话筒',
  moon: '屋顶上的月亮',
  noodles: '一碗热汤面',
} as const

/**
 * Each cover has to be a key of pictures: "as const" keeps the names as literal types, so a
 * misspelt one fails to compile where tune() passes it to pictureAddress.
 */
export const tunes = {
  'before-the-rain-stops': { title: '雨停之前', artist: '旧车站', cover: 'rain-window', seconds: 33 },
  'first-batch': { title: '第一炉', artist: '半日面包', cover: 'croissants', seconds: 26 },
  'bamboo-paper': { title: '竹纸', artist: '木楼二层', cover: 'plum', seconds: 33 },
  'late-train': { title: '晚点的火车', artist: '邻座', cover: 'train', seconds: 31 },
} as const

export type PictureName = keyof typeof pictures
export type TuneName = keyof typeof tunes

export const pictureAddress = (name: PictureName) => `/pictures/${name}.webp`

export const picture = (name: PictureName) => `![img](${pictureAddress(name)})`

/** The tag that the client draws as a song card. */
export function tune(name: TuneName) {
  const { title, artist, cover } = tunes[name]
  // The order of the fields matters. withNamedMedia in markup.ts takes the title as what stands
  // before the first bar, so a title with a bar or a square bracket would break the preview.
  return `[music:${title}|${artist}|/tunes/${name}.mp3|${pictureAddress(cover)}]`
}
