/*
 * Defines the sticker packs as constants and finds a sticker by its pack and id. The yellow faces
 * take ids and names from the contract, the animals from the table here; both get their picture
 * address from the id.
 */
import { BUILTIN_PACK, builtinStickers, type MarketPack } from '../../../contract/chat/stickers.ts'

interface Pack extends MarketPack {
  /** Each `picture` is the address of a static file of the client. */
  stickers: { id: string; name: string; picture: string }[]
}

/**
 * The position gives the id: 猫猫开心 is a1 and 猫猫喜欢 a2. New entries belong at the end, because one in
 * the middle would shift the ids that accounts have already stored.
 */
export const animalStickers = Object.entries({
  猫猫开心: '😸',
  猫猫喜欢: '😻',
  猫猫笑哭: '😹',
  猫猫亲亲: '😽',
  猫猫坏笑: '😼',
  猫猫震惊: '🙀',
  猫猫委屈: '😿',
  猫猫生气: '😾',
  不敢看: '🙈',
  我不听: '🙉',
  我不说: '🙊',
  破壳啦: '🐣',
  不想动: '🦥',
  躺平: '🦦',
  慢慢来: '🐌',
  别惹我: '🦔',
  乖巧: '🐶',
  吃饱了: '🐹',
  熬夜了: '🐼',
  摸鱼: '🐟',
}).map(([name, emoji], place) => ({
  id: `a${place + 1}`,
  name,
  emoji,
  picture: `/stickers/animals/a${place + 1}.webp`,
}))

export const packs: Pack[] = [
  {
    id: BUILTIN_PACK,
    name: '小黄脸',
    builtin: true,
    stickers: builtinStickers.map((sticker) => ({
      ...sticker,
      picture: `/stickers/yellow/${sticker.id}.svg`,
    })),
  },
  { id: 'pack_animals', name: '小动物', builtin: false, stickers: animalStickers },
]

export function findSticker(packId: string, stickerId: string) {
  const pack = packs.find(({ id }) => id === packId)
  const sticker = pack?.stickers.find(({ id }) => id === stickerId)
  // Undefined if the pack or the sticker is unknown.
  return pack && sticker && { ...sticker, builtin: pack.builtin }
}
