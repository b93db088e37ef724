import { builtinStickers } from '../../contract/chat/stickers.ts'
import type { ModelMessage } from '../engines/engines.ts'
import {
  lastFitting,
  levelFor,
  promptRoomOf,
  sizeOf,
  sizeOfAll,
  tokensIn,
  withoutMiddle,
} from '../engines/window.ts'
import type { Fact, FactKind } from '../store/chats/facts.ts'
import { HOUR_MS } from '../time.ts'
import { type PictureName, picture, pictures, type TuneName, tune, tunes } from './bundledMedia.ts'
import { withinRoom } from './longMemory.ts'
import { withNamedStickers } from './markup.ts'
import type { Line, Scene } from './scene.ts'

/** As the basic memory tier promises. */
const DEFAULT_ROUNDS = 10
/** Persona, memory and rules stay in the model's window beside the conversation. */
const MAX_SECTION_LENGTH = 6000
/** As many as the memory page lists. */
const MOST_FACTS = 300

export const greetingInstruction = ({ lines }: Scene) =>
  lines.length
    ? '对方刚刚打开和你的聊天，你们有一阵子没说话了。按现在的时间和你们上次聊的事，主动说一两句，不要说“好久不见”。'
    : '对方第一次打开和你的聊天。按现在的时间和你们的关系，主动说一两句。'
export const followUpInstruction = () =>
  '对方还没有回你。过了一会儿，你想起一件和刚才有关的事，主动补一句，不要催对方回复。'

export const factLabels: Record<FactKind, string> = {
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
  `- ${factLabels[kind]}：${value}${due ? `（${new Date(due).toLocaleDateString('zh-CN')}）` : ''}`

const sharing = {
  active: '你乐意随手发图，大约每六七条回复一张。',
  occasional: '场景合适时偶尔发一张图。',
  passive: '只在对方想看时才发图。',
  off: '不发图。',
}

const stickerRules = `合你的性格时偶尔用表情，写成 [表情：微笑] 这样的标记。只有这些表情：${builtinStickers.map(({ name }) => name).join('、')}。`

const songRules = `对方想听歌，或歌正合当下时，可以送一首，标记原样写成单独一行。只有这些歌：\n${(Object.keys(tunes) as TuneName[]).map(tune).join('\n')}`

function markupRules({ character, isTextOnly }: Scene): string {
  if (isTextOnly) return '不发图片、表情和歌曲。'
  const others = `${stickerRules}\n${songRules}`
  if (character.imageSharing === 'off') return `${others}\n${sharing.off}`
  const known = (Object.keys(pictures) as PictureName[]).map((name) => `${picture(name)} ${pictures[name]}`)
  return `${others}\n${sharing[character.imageSharing]}只能用下面这些图，原样写出标记：\n${known.join('\n')}`
}

const section = (title: string, text: string) => (text.trim() ? `【${title}】\n${text.trim()}` : '')

/** In an ongoing talk it goes without saying. */
const LONG_AGO_MS = 3 * HOUR_MS

/** So that the character neither says good night again nor thinks that weeks ago was yesterday. */
function lastTalk({ lines, now, group }: Scene) {
  const newest = lines.at(-1)
  const isAnswering = newest?.role === 'user' && now - newest.at < LONG_AGO_MS
  const last = isAnswering ? lines.at(-2) : newest
  return last && !group && now - last.at >= LONG_AGO_MS ? `你们上次聊天是${daytime(last.at)}。` : ''
}

const daytime = (now: number) =>
  new Date(now).toLocaleString('zh-CN', {
    month: 'long',
    day: 'numeric',
    weekday: 'long',
    hour: '2-digit',
    minute: '2-digit',
  })

/**
 * The memory is written for the user to read: there "你" is the user, while in the prompt it is the character.
 * Quoted words stay as they were said.
 */
const memoryForPrompt = (memory: string) =>
  withinRoom(memory).replace(/“[^“”\n]*”|「[^「」\n]*」|迷你|你们?/g, (found) =>
    found === '你' ? '对方' : found === '你们' ? '对方他们' : found,
  )

function messageOf(line: Line, { character, group, userName }: Scene): ModelMessage {
  const { role, content, speaker, images, seen, stickers = [], quoted } = line
  const text =
    [
      quoted ? `（回应这句：「${quoted}」）` : '',
      withNamedStickers(content).replaceAll('\n===\n', '\n'),
      images?.length ? `（发来图片${seen ? `：${seen}` : ''}）` : '',
      ...stickers.map((label) => `（发来表情包：${label}）`),
    ]
      .filter(Boolean)
      .join('\n') || '（没有文字）'
  if (role === 'assistant' && (!speaker || speaker === character.name)) return { role, content: text }
  // To a model everybody else is the user, so in a group each line names its speaker
  const name = speaker ?? (group && (userName || '对方'))
  return { role: 'user', content: name ? `${name}：${text}` : text }
}

/** The last rounds and the open one. A round is what the user says and what is answered, in however many bubbles. */
function lastRounds(lines: Line[], rounds: number): Line[] {
  const starts = lines.flatMap(({ role }, index) =>
    role === 'user' && lines[index - 1]?.role !== 'user' ? index : [],
  )
  const open = lines.at(-1)?.role === 'user' ? 1 : 0
  return lines.slice(starts.length > rounds + open ? starts.at(-(rounds + open)) : 0)
}

/** Many models insist that the two sides take turns. */
function alternating(messages: ModelMessage[]): ModelMessage[] {
  const turns: ModelMessage[] = []
  for (const message of messages) {
    const last = turns.at(-1)
    if (last?.role === message.role) last.content += `\n${message.content}`
    else turns.push({ ...message })
  }
  return turns
}

function opening({ character: { name }, userName, group }: Scene): string {
  const user = userName ? `${userName}（下称“对方”）` : '对方'
  return group
    ? `你是${name}，正在群聊「${group.name}」里和${user}以及其他成员聊天。别人的消息以“名字：”开头。只写${name}自己要说的话，开头不加名字，不替别人说话。`
    : `你是${name}，正在手机上和${user}聊天。始终以${name}的身份说话，不替对方说话。`
}

const messageRules =
  '像真人发消息：口语、具体、有来有回，不写旁白（设定里有的简短动作除外），一次一到三条，每条单独一行，长短不一。记得对方说过的事，不重复自己说过的话，不要每次都反问。'

/** Who the character is and what it knows, in so many blocks. */
function blocksOf(scene: Scene): string[] {
  const { character, facts, found = [], mood, today, now, group, sections = [], writingRules } = scene
  const about = [character.gender, character.age && `${character.age} 岁`, character.occupation]
  const members = (group?.members ?? []).map(
    ({ name, about }) => `- ${name}${about ? `：${about.slice(0, 200)}` : ''}`,
  )
  const quoted = found.map(
    ({ role, speaker, content }) => `${speaker ?? (role === 'user' ? '对方' : '你')}：${content}`,
  )
  // What changes from reply to reply comes last, so that a model can cache the beginning
  return [
    opening(scene),
    section('你是谁', [about.filter(Boolean).join('，'), character.persona].join('\n')),
    section('说话风格', character.style),
    section('对方眼里的你', character.impression),
    section('避免', character.boundaries),
    section('群里的其他成员', members.join('\n')),
    section(
      '怎么写',
      `${writingRules ?? `${messageRules}\n${markupRules(scene)}`}\n对方真心问你是不是 AI 时，如实承认。`,
    ),
    section('你记下的共同记忆（“我”是你自己）', memoryForPrompt(character.memory)),
    section('对方说过的事', facts.slice(0, MOST_FACTS).map(factLine).join('\n')),
    ...sections.map(({ title, text }) => section(title, text.slice(0, MAX_SECTION_LENGTH))),
    section(
      '翻到的旧消息',
      quoted.join('\n') || (scene.found ? '对方想找以前的消息，但没有翻到。不要编。' : ''),
    ),
    section(
      '你今天的生活',
      today ? [...today.events, today.weather, today.doing].filter(Boolean).join('\n') : '',
    ),
    section(
      '现在',
      `${daytime(now)}，你的心情${mood < 0.4 ? '有点低落' : mood > 0.7 ? '很好' : '平常'}。${lastTalk(scene)}`,
    ),
  ].filter(Boolean)
}

/** What a prompt can't do without. */
const CORE = /^(你是|【(你是谁|怎么写|你记下的|现在))/
/** In tokens; shorter ones would hold little more than their title. */
const SHORTEST_CUT = 260

/**
 * Who the character is and what it knows. Where room is short, pictures and stickers go first, then parts of the longest blocks.
 * In a very small window the longest are left out.
 */
export function systemPromptFor(scene: Scene, room = Number.POSITIVE_INFINITY): string {
  const whole = blocksOf(scene).join('\n\n')
  if (tokensIn(whole) <= room) return whole
  let blocks = blocksOf({ ...scene, isTextOnly: true })
  const details = blocks
    .filter((block) => !CORE.test(block))
    .sort((one, other) => tokensIn(one) - tokensIn(other))
  const most = () => levelFor(blocks.map(tokensIn), room - blocks.length)
  while (details.length && most() < SHORTEST_CUT) {
    const longest = details.pop()
    blocks = blocks.filter((block) => block !== longest)
  }
  const longest = most()
  return blocks.map((block) => withoutMiddle(block, longest)).join('\n\n')
}

const directionOf = (direction: string): ModelMessage => ({
  role: 'user',
  content: `（系统提示，不是对方说的话：${direction}）`,
})
const opened = directionOf('下面是你们最近的聊天，从你的话开始。')

/** The system prompt and the end of the conversation, closed by a user turn for the model to answer. */
export function promptFor(
  scene: Scene,
  { contextLength, instruction }: { contextLength: number; instruction?: string },
): ModelMessage[] {
  const recent = lastRounds(scene.lines, scene.rounds ?? DEFAULT_ROUNDS).map((line) => messageOf(line, scene))
  const direction = instruction ?? (recent.at(-1)?.role === 'user' ? undefined : '接着说。')
  const directions = direction ? [directionOf(direction)] : []
  const room = promptRoomOf(contextLength) - sizeOfAll([opened, ...directions])
  // What was said last comes before detail: up to half of the room is the conversation's
  const system = systemPromptFor(scene, room - Math.min(sizeOfAll(recent), room / 2))
  const turns = alternating([...lastFitting(recent, room - tokensIn(system), sizeOf), ...directions])
  // Some endpoints insist that the user speaks first
  return [{ role: 'system', content: system }, ...(turns[0]?.role === 'assistant' ? [opened] : []), ...turns]
}
