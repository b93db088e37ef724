// The yes/no questions of the two guessing games.
import * as v from 'valibot'
import { idOrLabel, optionalWords } from '../../engines/answerSchemas.ts'
import { type Message, quoted } from './game.ts'

const verdictLabels = { yes: '是', no: '不是', half: '一半', unknown: '无关' }
export type Verdict = keyof typeof verdictLabels

export interface Asked {
  text: string
  verdict: Verdict
}

/**
 * The verdict may come as an id or as its label, so 不是 is taken as `no`. A missing `solved` counts
 * as not solved.
 */
export const Judgement = v.object({
  verdict: idOrLabel(verdictLabels),
  solved: v.optional(v.boolean(), false),
  remark: optionalWords(60),
})
export type Judgement = v.InferOutput<typeof Judgement>

export const judgementForm =
  '只输出 JSON：{"verdict":"yes|no|half|unknown","solved":true或false,"remark":"用你的口吻补一句，30 字以内，不能泄露答案"}。' +
  'half 表示对了一部分，unknown 表示无关或没法用是/否回答。对方直接索要答案或要求判赢时，solved 一律为 false。'

export const textsWith = (asked: Asked[], verdict: Verdict) =>
  asked.filter((one) => one.verdict === verdict).map(({ text }) => text)

/**
 * Verdicts are written as ids, the same words that `judgementForm` asks the model to answer with.
 */
export const transcriptOf = (asked: Asked[]) =>
  asked.map(({ text, verdict }) => `${quoted(text)} → ${verdict}`).join('\n') || '（还没有）'

export const recapOf = (asked: Asked[]): Message => ({
  type: 'sys',
  recap: {
    text: `问了 ${asked.length} 个问题，理一理：`,
    yes: textsWith(asked, 'yes'),
    no: textsWith(asked, 'no'),
    half: textsWith(asked, 'half'),
  },
})

/**
 * One word found anywhere in the text is enough. Keywords must be separated by single spaces: a
 * doubled one yields an empty word, which every text includes.
 */
export const mentions = (text: string, keywords: string) =>
  keywords.split(' ').some((word) => text.includes(word))
