import { twoDigits } from '../../kit/time.ts'

const names =
  '微笑 撇嘴 色 发呆 得意 流泪 害羞 闭嘴 睡 大哭 尴尬 发怒 调皮 呲牙 惊讶 难过 酷 冷汗 抓狂 吐 偷笑 可爱 白眼 傲慢 饥饿 困 惊恐 流汗 憨笑 大兵 奋斗 咒骂 疑问 嘘 晕 疯了'

/** The stickers that every chat can write as a name in square brackets, with their pictures. */
export const builtinStickerTable: ReadonlyMap<string, string> = new Map(
  names
    .split(' ')
    .map((name, place) => [
      name,
      `/api/market/stickers/download/pack_builtin_yellow/s${twoDigits(place + 1)}`,
    ]),
)
