/** The pack whose stickers a message names in square brackets. */
export const BUILTIN_PACK = 'pack_builtin_yellow'

/** Its stickers in their order: the first is `s01`. */
export const builtinStickers =
  '微笑 撇嘴 色 发呆 得意 流泪 害羞 闭嘴 睡 大哭 尴尬 发怒 调皮 呲牙 惊讶 难过 酷 冷汗 抓狂 吐 偷笑 可爱 白眼 傲慢 饥饿 困 惊恐 流汗 憨笑 大兵 奋斗 咒骂 疑问 嘘 晕 疯了'
    .split(' ')
    .map((name, place) => ({ id: `s${String(place + 1).padStart(2, '0')}`, name }))

export interface MarketPack {
  id: string
  name: string
  builtin: boolean
}

export interface MarketSticker {
  packId: string
  stickerId: string
  name: string
  builtin: boolean
}

/** A sticker that the user uploaded. */
export interface OwnSticker {
  id: string
  label: string
  desc: string
  /** "pending" while it is analysed, "failed" when it wasn't recognised; anything else is ready. */
  status: string
}
