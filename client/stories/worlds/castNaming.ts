/*
 * Supplies names and avatars for the people of a story. Default avatars go by position and start
 * over after the twelfth. Random picks avoid the current one, and names also those taken; once the
 * pool is used up, a name may repeat.
 */
import { anyOf } from '../../kit/chance.ts'

// Names and avatars of the people in a story.
const namePool =
  '沈砚 阿芦 陆迟 江晚 白露 陈灯 顾南 小满 周砚 闻笙 许雾 林照 程秋 宋渡 叶声 唐错 姜白 谢青 苏桥 方拾'.split(
    ' ',
  )

export const PLAIN_AVATAR = '🙂'
export const avatarChoices = '🙂 🌧️ 🕯️ 🌫️ 🌙 🐈 🌊 🔑 🍂 📮 🪞 ☁️ 🦉 🪶 🧭 ⛵ 🏮 🪴 🫖 📜 🕰️ 🧵 🪁 🌾'.split(' ')
const defaultAvatars = '🌙 🕯️ 🏮 📜 🪶 🔑 🌾 ⛵ 🪁 🪞 🕰️ 📮'.split(' ')

export const defaultAvatar = (index: number) => defaultAvatars[index % defaultAvatars.length] ?? PLAIN_AVATAR

export const otherAvatar = (current: string) =>
  anyOf(avatarChoices.filter((avatar) => avatar !== current)) ?? PLAIN_AVATAR

export function randomCastName(current: string, taken: { name: string }[]) {
  const avoided = new Set([current, ...taken.map(({ name }) => name)].map((name) => name.trim()))
  return anyOf(namePool.filter((name) => !avoided.has(name))) ?? anyOf(namePool) ?? current
}
