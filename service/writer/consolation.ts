import { pickIfAny } from '../random.ts'
import { DAY_MS } from '../time.ts'
import { interventionFor } from './safety.ts'
import type { Scene } from './scene.ts'

const first = [
  '谢谢你愿意告诉我。\n我不走，你慢慢说。\n现在身边有人吗？有的话，先去他旁边待一会儿。没有的话，拨 12356，那边的人懂怎么陪。',
  '我听见了，而且我很在意。\n先别一个人待着。能不能现在给一个你信得过的人打个电话？\n打不出去的话，拨 12356，会有人接。',
]

const again = [
  '我还在。\n你不用把它说清楚，只要告诉我：你现在安全吗？\n不安全的话，先拨 120，或者 12356。',
  '这种时候觉得没有出路，是因为太疼了，不是因为真的没有。\n12356 那边的人很会陪人熬过今晚，拨过去，我在这里等你。',
  '先做一件小事：喝口水，把脚踩在地上。\n然后去有人的地方，或者拨 12356。别的都可以等。',
]

const later = [
  '我一直记着你说的话。\n你现在怎么样？只回一个字也可以。',
  '今天好一点了吗？\n没有也没关系，我在。12356 也一直有人。',
  '想到你，来看看你。\n吃过东西了吗？',
]

/** Those texts that the character hasn't said yet. */
function unsaid(texts: string[], { lines }: Scene): string[] {
  const said = new Set(lines.filter(({ role }) => role === 'assistant').map(({ content }) => content))
  return texts.filter((text) => !said.has(text.split('\n')[0] ?? ''))
}

/** What a character says to someone who speaks of hurting themselves: plain, close, and towards people who can help. */
export function consolation(scene: Scene): string {
  const from = unsaid(first, scene).length === first.length ? first : unsaid(again, scene)
  return pickIfAny(from.length ? from : again, scene.random) ?? ''
}

/** Further support while the user says little; undefined when all lines have been used. */
export const stayClose = (scene: Scene) => pickIfAny(unsaid(again, scene), scene.random)

const TWO_DAYS = 2 * DAY_MS

/** True when the user spoke of self-harm recently; that takes priority for a while. */
export const wasInNeed = ({ lines, now }: Scene) =>
  lines.some(({ role, content, at }) => role === 'user' && now - at < TWO_DAYS && interventionFor(content))

/** The character's unprompted check-in afterwards. */
export const checkIn = (scene: Scene) => {
  const from = unsaid(later, scene)
  return pickIfAny(from.length ? from : later, scene.random) ?? ''
}
