// What stands in for a model's analysis: persona and memory from what can be counted in the text itself.
import type { AnalysisResult } from '../../../contract/characters/imports.ts'
import { factsIn } from '../../writer/facts.ts'
import { factWords } from '../../writer/factWords.ts'
import { breathe } from './breathe.ts'
import { type Said, spread } from './transcript.ts'

export interface Subject {
  name: string
  basic_info: string
  impression: string
}

/**
 * Caps the messages, and separately the prose lines, that are looked at. The pick is spread over
 * the whole history, so early times count as much as late ones.
 */
const SAMPLE = 3000
const segmenter = new Intl.Segmenter('zh', { granularity: 'word' })

/**
 * `share` is the least part of the lines that must match: 0.08 of 50 lines means 4. The patterns
 * carry no g flag, since `test` would then remember its position from line to line. Order counts
 * too, because the summary quotes the first habit that applies.
 */
const habits: [pattern: RegExp, share: number, words: string][] = [
  [/哈哈|嘿嘿|笑死|hhh/i, 0.08, '爱笑，性格开朗'],
  [/[!！]/, 0.2, '常用感叹号，很活泼'],
  [/[~～]/, 0.1, '句尾爱带“～”'],
  [/…|\.{3}|。。/, 0.1, '常用省略号'],
  [/[?？]|吗$/, 0.25, '喜欢追问'],
  [/\p{Extended_Pictographic}/u, 0.1, '爱用表情'],
  [/早点睡|记得|注意|别忘|多穿|吃饭了/, 0.05, '温柔，会叮嘱人'],
  [/。$/, 0.5, '说话安静，句末带句号'],
]
const petNames = /宝贝|宝宝|亲爱的|笨蛋|傻瓜|老婆|老公|猪猪|小朋友|姐妹|兄弟/g
const occasions = /生日|纪念|第一次|在一起|分手|毕业|搬家|旅行|约好|说好|答应|见面/
/** Words that are frequent in any chat and so name no subject. */
const filler =
  /[我你他她它的了吗呢吧啊呀啦哈嗯哦这那不没是在有就都也还很好去来么个]|今天|明天|昨天|晚上|早上|下午|现在|时候|可以|知道|觉得|记得|感觉|已经|因为|所以|如果|然后|应该|一起|一下|一点|一直|早点|图片|表情|喜欢|晚安|下次|自己|需要/

/**
 * A word seen once is dropped, however few remain. Equal counts keep the order of first
 * appearance, as the Map and the sort both preserve it.
 */
function commonest(words: string[], most: number): string[] {
  const counts = new Map<string, number>()
  for (const word of words) counts.set(word, (counts.get(word) ?? 0) + 1)
  return [...counts]
    .filter(([, count]) => count > 1)
    .sort((one, other) => other[1] - one[1])
    .slice(0, most)
    .map(([word]) => word)
}

const quoted = (texts: string[]) => texts.map((text) => `“${text}”`).join('、')
const dayOf = (at: number) => new Date(at).toLocaleDateString('zh-CN', { dateStyle: 'long' })

async function subjectsOf(texts: string[]) {
  const words: string[] = []
  for (const text of texts) {
    for (const { segment } of segmenter.segment(text)) {
      // `filler` is not anchored, so one listed character anywhere in a segment rules out the
      // whole word.
      if (/^\p{Script=Han}{2,6}$/u.test(segment) && !filler.test(segment)) words.push(segment)
    }
    await breathe()
  }
  return commonest(words, 6)
}

async function factsOf(texts: string[], kinds: RegExp) {
  const found = new Set<string>()
  for (const text of texts) {
    for (const { kind, value } of factsIn(text, 0)) if (kinds.test(kind)) found.add(factWords[kind](value))
    await breathe()
  }
  // A repeated fact keeps the place where it was first found, so these are the ten that turned up
  // last as new ones.
  return [...found].slice(-10)
}

function mannerOf(lines: string[]): string[] {
  // Without this the average would be 0 / 0, and every habit would apply, as 0 matches reach a
  // share of 0 lines.
  if (lines.length === 0) return []
  const length = Math.round(lines.reduce((sum, line) => sum + line.length, 0) / lines.length)
  const shown = habits.filter(
    ([pattern, share]) => lines.filter((line) => pattern.test(line)).length >= lines.length * share,
  )
  return [
    `${length < 15 ? '句子短' : '话说得完整'}，一条消息大约 ${length} 个字`,
    ...shown.map(([, , words]) => words),
  ]
}

function datedMemories(said: Said[]): string[] {
  const moments = said.flatMap(({ at }) => at ?? [])
  // Without any dated message both values are 0 rather than a date, and the sentence about the
  // period is left out.
  const [first, last] = [Math.min, Math.max].map((pick) => moments.length && dayOf(pick(...moments)))
  const events = said.filter(({ content }) => occasions.test(content) && content.length < 60)
  return [
    first ? (first === last ? `我们在${first}聊过天。` : `我们从${first}一直聊到${last}。`) : '',
    ...spread(events, 10).map(
      ({ isTheirs, content, at }) => `${at ? `${dayOf(at)}，` : ''}${isTheirs ? '我' : '你'}说过“${content}”`,
    ),
  ]
}

export async function sketch(subject: Subject, all: Said[], prose: string[]): Promise<AnalysisResult> {
  const { name, basic_info, impression } = subject
  const said = spread(all, SAMPLE).map((one) => ({ ...one, content: one.content.slice(0, 200) }))
  // Drops messages that are nothing but one bracketed mark, such as [图片]. They still count for the
  // period in `datedMemories`, which gets `said`.
  const spoken = said.filter(({ content }) => !/^\[[^\]]*\]$/.test(content))
  const theirs = spoken.filter(({ isTheirs }) => isTheirs).map(({ content }) => content)
  const users = spoken.filter(({ isTheirs }) => !isTheirs).map(({ content }) => content)
  const notes = spread(prose, SAMPLE).map((line) => line.slice(0, 200))
  const subjects = await subjectsOf([...theirs, ...users, ...notes])
  const manner = mannerOf(theirs)
  const [petName] = commonest(
    theirs.flatMap((line) => line.match(petNames) ?? []),
    1,
  )
  // Set phrases are looked for between punctuation marks, so “好的，知道啦” counts as “好的” and “知道啦”.
  const clauses = theirs.flatMap((line) => line.split(/[\s，。！？!?,~～…]/))
  const phrases = commonest(
    clauses.filter(({ length }) => length > 1 && length < 7),
    5,
  )
  const ownFacts = await factsOf(theirs, /likes|job|place|pet|birthday/)
  // Duplicates go before spreading, so that a line sent often can't fill several of the six
  // places.
  const samples = spread([...new Set(theirs.filter(({ length }) => length > 5 && length < 40))], 6)

  const traits = {
    用户的印象: impression,
    说话习惯: manner.join('；'),
    口头禅: quoted(phrases),
    对用户的称呼: petName,
    常聊的话题: subjects.join('、'),
    自己提过的事: ownFacts.map((fact) => fact.slice(1)).join('；'),
    说过的原话: quoted(samples),
  }
  // Written in the character's voice: 我 is the character and 你 the user. Blank entries stand for
  // what wasn't found and are dropped when the memory is joined.
  const memories = [
    ...datedMemories(said),
    subjects.length ? `我们常聊${subjects.join('、')}。` : '',
    petName ? `我总叫你“${petName}”。` : '',
    ...(await factsOf(users, /^(?!plan)/)),
    ...spread(notes, 8),
  ]
  // Traits without text leave no heading behind. The summary counts `all`, not the sample, and
  // `manner[1]` is the first habit, since `manner[0]` tells the message length.
  return {
    persona: [
      `${[name, basic_info].filter(Boolean).join('，')}。`,
      ...Object.entries(traits).flatMap(([title, text]) => (text ? `${title}：${text}` : [])),
    ].join('\n'),
    memory: [...new Set(memories)].flatMap((line) => (line ? `- ${line}` : [])).join('\n'),
    summary: `${[
      all.length ? `${name}和你留下了 ${all.length} 条消息` : `这是你写下的${name}`,
      manner[1],
      subjects.length > 0 && `常聊${subjects.slice(0, 3).join('、')}`,
    ]
      .filter(Boolean)
      .join('，')}。`,
  }
}
