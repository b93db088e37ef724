import type { ModelEntry } from '../../contract/settings.ts'
import type { Fact, FactKind } from '../store/facts.ts'
import { type PictureName, picture, pictures } from './bundledMedia.ts'
import type { ModelMessage } from './model.ts'
import type { Line, Scene } from './scene.ts'

/** Ten rounds, as the basic memory tier promises. */
const REMEMBERED = 20
/** Persona, memory and rules stay in the model's window beside the conversation. */
const MOST_SIGNS = 6000

export const greetingInstruction =
  '对方刚刚打开和你的聊天，你们有一阵子没说话了。按现在的时间和你们上次聊的事，主动说一两句，不要说“好久不见”。'
export const followUpInstruction =
  '对方还没有回你。过了一会儿，你想起一件和刚才有关的事，主动补一句，不要催对方回复。'

const kinds: Record<FactKind, string> = {
  name: '称呼',
  likes: '喜欢',
  dislikes: '不喜欢',
  job: '身份',
  place: '所在地',
  pet: '宠物',
  birthday: '生日',
  plan: '计划',
}

const factLine = ({ kind, value, due }: Fact) =>
  `- ${kinds[kind]}：${value}${due ? `（${new Date(due).toLocaleDateString('zh-CN')}）` : ''}`

const sharing = {
  active: '你乐意随手发图，大约每六七条回复一张。',
  occasional: '场景合适时偶尔发一张图。',
  passive: '只在对方想看时才发图。',
  off: '不发图。',
}

function markupRules({ character }: Scene): string {
  if (character.imageSharing === 'off') return sharing.off
  const known = (Object.keys(pictures) as PictureName[]).map((name) => `${picture(name)} ${pictures[name]}`)
  return `${sharing[character.imageSharing]}只能用下面这些图，原样写出标记：\n${known.join('\n')}`
}

const section = (title: string, text: string) => (text.trim() ? `【${title}】\n${text.trim()}` : '')

const daytime = (now: number) =>
  new Date(now).toLocaleString('zh-CN', {
    month: 'long',
    day: 'numeric',
    weekday: 'long',
    hour: '2-digit',
    minute: '2-digit',
  })

function messageOf({ role, content, images, seen }: Line): ModelMessage {
  const shown = images?.length ? `（发来图片${seen ? `：${seen}` : ''}）` : ''
  return {
    role,
    content: [content.replaceAll('\n===\n', '\n'), shown].filter(Boolean).join('\n') || '（没有文字）',
  }
}

/** As much of the end of the conversation as the character remembers and the model has room for; at least the last line. */
function lastLines(lines: Line[], room: number): Line[] {
  let signs = 0
  const tooFar = lines.findLastIndex(({ content }, place) => {
    signs += content.length
    return place < lines.length - 1 && (signs > room || place < lines.length - REMEMBERED)
  })
  return lines.slice(tooFar + 1)
}

export function promptFor(scene: Scene, { context_length }: ModelEntry): ModelMessage[] {
  const { character, userName, facts, found, mood, today, now, lines } = scene
  const about = [character.gender, character.age && `${character.age} 岁`, character.occupation]
  const system = [
    `你是${character.name}，正在手机上和${userName || '对方'}聊天。始终以${character.name}的身份说话，不写旁白，不替对方说话。`,
    section('你是谁', [about.filter(Boolean).join('，'), character.persona].join('\n')),
    section('说话风格', character.style),
    section('对方眼里的你', character.impression),
    section('避免', character.boundaries),
    section('你们的共同记忆', character.memory.slice(0, MOST_SIGNS)),
    section('对方说过的事', facts.slice(0, 30).map(factLine).join('\n')),
    section(
      '翻到的旧消息',
      (found ?? []).map(({ role, content }) => `${role === 'user' ? '对方' : '你'}：${content}`).join('\n'),
    ),
    section(
      '你今天的生活',
      today ? [...today.events, today.weather, today.doing].filter(Boolean).join('\n') : '',
    ),
    section('现在', `${daytime(now)}，你的心情${mood < 0.4 ? '有点低落' : mood > 0.7 ? '很好' : '平常'}。`),
    section(
      '怎么写',
      `像真人发消息：口语、具体、有来有回，一次一到三条，每条单独一行，长短不一。记得对方说过的事，不重复自己说过的话，不要每次都反问。很少用到表情时写成 [表情：微笑] 这样的标记。对方真心问你是不是 AI 时，如实承认。\n${markupRules(scene)}`,
    ),
  ]
  // A sign of Chinese is at most two tokens; the rest of the window stays free for the answer
  const room = (context_length || 32_000) * 0.4 - system.join('').length
  return [
    { role: 'system', content: system.filter(Boolean).join('\n\n') },
    ...lastLines(lines, room).map(messageOf),
  ]
}
