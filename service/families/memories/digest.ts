import { engines, ModelFailure } from '../../engines/engines.ts'
import type { Service } from '../../service.ts'
import type { StoredMessage } from '../../store/chats/messages.ts'
import { interventionFor } from '../../writer/safety.ts'
import { chunksOf, fewAtOnce, SIDE_BY_SIDE } from '../imports/analysis.ts'
import { isForbidden } from '../safety/forbidden.ts'
import { digestLines } from './digestLines.ts'

const DIGEST_MS = 100_000
/** The most text given to a model at once, and how much of it for each token of a smaller window. */
const MAX_CHARACTERS = 24_000
const CHARACTERS_PER_TOKEN = 0.3
/** A longer text is read in parts: as many as a model gets through while somebody waits. */
const MOST_PARTS = 2 * SIDE_BY_SIDE
/** More lines of one answer come from a model that repeats itself. */
const MOST_LINES = 40
/** For each character to read, so much of what is known already. */
const KNOWN_SHARE = 0.2
/** The character's own words only help to understand the user's. */
const LONGEST_ANSWER = 150
const LONGEST_MESSAGE = 1500

const form =
  '每条一行，以“- ”开头，用“你”称呼用户、用“我”称呼角色，每条不超过五十个字，最多二十条。只输出这些行。'
const picking = `从下面的内容里挑出值得长期记住的事实（喜好、经历、约定、重要的人和日子），合并重复的。${form}`
const merging = `下面是角色记下的旧事。把重复和相近的合并，写得更短，留下名字、日期、健康、约定这些要紧的事，不要添加新的。${form}`
const listening =
  '这是两人最近的聊天。只记用户亲口说的事和两人的约定，直接写事实，不写“你说过”；角色的话只用来看懂上下文。“明天”这样的说法换成日期。没有值得记的，就只回答“无”。'

const refusal = /抱歉|对不起|不好意思|无法|不能|sorry|can(?:no|')t|unable/i

/** Nobody's distress is written down, and banned words reach no model. */
const isReadable = ({ role, content }: StoredMessage) =>
  role !== 'user' || !(isForbidden(content) || interventionFor(content))

/** Gives texts to the configured model and gets back what to remember. */
export function digests(service: Service) {
  const models = engines(service)

  /** Instruction, known memories and answer take their part of the window, too. */
  const roomOf = (account: number) =>
    Math.min(MAX_CHARACTERS, models.contextLength(account) * CHARACTERS_PER_TOKEN)

  async function ask(
    account: number,
    instruction: string,
    content: string,
    { signal, timeoutMs = DIGEST_MS }: { signal?: AbortSignal; timeoutMs?: number } = {},
  ) {
    const answer = await models.text({
      account,
      purpose: 'memory',
      messages: [
        { role: 'system', content: instruction },
        { role: 'user', content },
      ],
      temperature: 0.3,
      timeoutMs,
      signal,
    })
    const lines = digestLines(answer)
    if (lines.length === 0 && refusal.test(answer)) throw new ModelFailure('模型不肯整理这段内容')
    return lines
  }

  return {
    roomOf,
    isPossible: (account: number) => models.isConfigured(account),
    /** The most characters that `ofText` reads. */
    longestText: (account: number) => Math.floor(roomOf(account)) * MOST_PARTS,
    async ofText(account: number, text: string) {
      const parts = chunksOf(text, Math.floor(roomOf(account)))
      const timeoutMs = DIGEST_MS / Math.ceil(parts.length / SIDE_BY_SIDE)
      const found = await fewAtOnce(parts, (part) => ask(account, picking, part, { timeoutMs }))
      return found.flatMap((lines) => lines.slice(0, MOST_LINES))
    },
    /** All of the answer: what is left out would be forgotten. */
    merged: (account: number, text: string, signal?: AbortSignal) => ask(account, merging, text, { signal }),

    /** As many of the messages, from the first on, as the model reads at once. */
    readable(account: number, rows: StoredMessage[]): StoredMessage[] {
      let left = roomOf(account)
      const end = rows.findIndex(({ role, content }, index) => {
        left -= Math.min(content.length, role === 'user' ? LONGEST_MESSAGE : LONGEST_ANSWER) + 4
        return left < 0 && index > 0
      })
      return end < 0 ? rows : rows.slice(0, end)
    },
    /** What the user has told in a conversation, without the `known` memories, of which the last are the newest. */
    async ofTalk(account: number, rows: StoredMessage[], known: string[], signal?: AbortSignal) {
      const spoken = rows
        .filter(isReadable)
        .map(({ role, content }) =>
          role === 'user'
            ? `用户：${content.slice(0, LONGEST_MESSAGE)}`
            : `角色：${content.slice(0, LONGEST_ANSWER)}`,
        )
      if (!rows.some((row) => row.role === 'user' && isReadable(row))) return []
      const day = new Date((rows.at(-1)?.at ?? 0) / 1000).toLocaleDateString('zh-CN', { dateStyle: 'full' })
      const shown = known.join('\n').slice(-roomOf(account) * KNOWN_SHARE)
      const instruction = [
        picking,
        listening,
        `聊天的日期：${day}。`,
        shown && `已经记下的，不要重复：\n${shown}`,
      ]
      const found = await ask(account, instruction.filter(Boolean).join('\n'), spoken.join('\n'), { signal })
      return found.slice(0, MOST_LINES)
    },
  }
}
