/*
 * Fixes the choices and the least length for user feedback, and turns a received value of unknown
 * shape into a feedback item with a text in each field.
 */
import { fieldsOf, idOf, textOf } from '../fields.ts'

export const feedbackTypes = ['功能建议', 'Bug 反馈', '内容投诉', '举报反馈', '充值问题', '其他'] as const
export type FeedbackType = (typeof feedbackTypes)[number]

/**
 * `feedbackTooShort` spells this number out, so change both together.
 */
export const SHORTEST_FEEDBACK = 4
export const feedbackTooShort = '请至少描述一下问题（4 个字以上）'

export interface FeedbackSubmission {
  content: string
  type: FeedbackType
  contact: string
  /** A screenshot as a data URL, or empty. */
  image: string
}

export interface FeedbackItem {
  id: string
  type: string
  /** "replied" once customer service has answered. */
  status: string
  time: string
  content: string
  reply: string
}

/**
 * `type` stays a plain string, unchecked against `feedbackTypes`.
 */
export function feedbackItemOf(value: unknown): FeedbackItem | undefined {
  const fields = fieldsOf(value)
  if (!fields) return
  return {
    id: idOf(fields.id) ?? '',
    type: textOf(fields.type),
    status: textOf(fields.status),
    time: textOf(fields.time),
    content: textOf(fields.content),
    reply: textOf(fields.reply),
  }
}
