/*
 * Checks the input of the group chat routes and derives the types that the handlers work with. The
 * schemas share their building blocks, so ids, members and history follow the same limits in
 * replies and in proactive lines, and defaults replace missing texts.
 */
import * as v from 'valibot'
import { LONGEST_MESSAGE } from '../../../contract/chat/chat.ts'
import { MOST_ROUNDS } from '../../../contract/chat/groupChat.ts'
import { HistoryText, newestLines, TextId, textUpTo } from '../../guards/schemas.ts'

const Id = v.pipe(TextId, v.maxLength(200))
const Quoted = v.optional(textUpTo(200))
const Text = v.optional(textUpTo(LONGEST_MESSAGE), '')

/** Only a member's id and talkativeness are read: persona and memory come from the stored agent. */
const Members = v.pipe(
  v.array(v.object({ id: Id, talkativeness: v.optional(v.pipe(v.number(), v.minValue(0), v.maxValue(1))) })),
  v.maxLength(500),
)
/**
 * The limit of 1000 applies to what is sent, before `newestLines` shortens the list: 1001 lines
 * are refused, not cut.
 */
const History = v.optional(
  v.pipe(
    v.array(
      v.object({
        type: v.string(),
        text: v.optional(HistoryText, ''),
        name: v.optional(v.string(), ''),
        agentId: v.optional(Id, ''),
        quoted: Quoted,
      }),
    ),
    v.maxLength(1000),
    v.transform((lines) => newestLines(lines, ({ text }) => text)),
  ),
  [],
)
export type History = v.InferOutput<typeof History>

/**
 * `aiDialogueRounds` falls back to 1 but has an effect only together with `aiDialogueEnabled`. A
 * fraction or 0 is refused.
 */
export const ReplyRequest = v.object({
  groupId: Id,
  message: Text,
  quoted: Quoted,
  agents: Members,
  history: History,
  mentionedAgentId: v.nullish(Id),
  aiDialogueEnabled: v.optional(v.boolean(), false),
  aiDialogueRounds: v.optional(v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(MOST_ROUNDS)), 1),
})
export type ReplyRequest = v.InferOutput<typeof ReplyRequest>

export const ProactiveRequest = v.object({
  groupId: Id,
  agents: Members,
  history: History,
  lastActivity: v.number(),
})
export type ProactiveRequest = v.InferOutput<typeof ProactiveRequest>

export const AskedMember = v.object({ agentId: Id })
export const MemoryRemovalRequest = v.object({
  agent_id: Id,
  text: v.optional(v.string(), ''),
  assistant_text: v.optional(v.string(), ''),
})
