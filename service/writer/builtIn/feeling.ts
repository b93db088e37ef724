import { joys, sorrows, troubles } from './phrases/feelingWords.ts'
import type { Feeling, Time } from './phrases/kinds.ts'

export const isHeavy = (feeling: Feeling | undefined) => feeling === 'sad' || feeling === 'bad'

const anyOf = (words: string) => new RegExp(words.trim().split(/\s+/).join('|'), 'gi')
const sad = anyOf(sorrows)
const bad = anyOf(troubles)
const good = anyOf(joys)

/** Constructions that usually signal bad news: the passive, "too …", "again", "can't …". */
const soundsBad =
  /被(?!子|窝|他|她)|太.{1,4}了|又(是|要|得|没|来|被|下|涨|输)|(?<!停).不(住|了|动|完|上|下|开|起|到|去|来|着|懂|清|成|出|通)(?![手心])|[死坏没掉丢碎断湿脏凉破裂歪哑烂停少](了|掉)|白[花跑等忙买]|只(剩|够)|明明|不敢|害(得|我)|老(是|翻|说|让|叫)|总(是|湿|被)|(退|拒)了$|(再也|以后).{0,3}不能|不(太|怎么)/

const negated =
  /(?<!不得|忍|要|能|差|是|好)(不|没|没有|(?<!特|分|级|性)别|无|不是|不肯|不愿意?|不想|拒绝|不用|不太|不怎么|没怎么|不再|没那么|不会|再也不)(太|很|怎么|那么|这么|再|被|有|够|算|是|会|能|觉得|感到|感觉|那么)*$/

/** Counts the matches of `words`, the negated ones separately. */
function count(text: string, words: RegExp): { said: number; denied: number } {
  let [said, denied] = [0, 0]
  for (const { index } of text.matchAll(words)) {
    if (negated.test(text.slice(Math.max(0, index - 6), index))) denied++
    else said++
  }
  return { said, denied }
}

/** It didn't happen, or only nearly. */
export const isDenied = (before: string) =>
  negated.test(before.slice(-6)) || /(差一?点|险些)(就|没)?$/.test(before)

/** It is only feared, hoped for or thought of. */
export const isSupposed = (before: string) =>
  /(怕|担心|不敢|如果|要是|万一|希望|以为|假如|想|想要|打算)(要|会|去|再|我|能)?$/.test(before)

/** What comes last weighs most: "it came at last, without chopsticks". */
export const feelingAtLast = (clauses: { text: string }[], text: string) =>
  clauses.map((clause) => feelingOf(clause.text)).findLast(Boolean) ?? feelingOf(text)

/** The feeling by emotion words alone: enough to match the mood of a message that isn't otherwise understood. */
export const statedFeeling = (clauses: { text: string }[], text: string) =>
  clauses.map((clause) => feelingOf(clause.text, false)).findLast(Boolean) ?? feelingOf(text, false)

export const isOldMemory = (text: string) => /小时候|以前|从前|当年|那时/.test(text)

/** Something good is told as news: not as a memory, a hope, or next to something heavy. */
export const isGoodNews = (clauses: { text: string; time?: Time }[]) =>
  clauses.some(({ text, time }) => !time && feelingOf(text) === 'good') &&
  !clauses.some(({ text }) => isOldMemory(text) || feelingOf(text) === 'sad')

/** Whether a text is good or bad news, by its words; with `byGrammar` also by its grammar. */
export function feelingOf(text: string, byGrammar = true): Feeling | undefined {
  // "Even for the first place he only nodded"
  const plain = text
    .replace(/^.+也(就|只)/, '')
    .replace(/“.*?”/g, '')
    .replace(/没(事|关系)/g, '')
    .replace(/不(错|见不散)/g, '真好')
  const [sorrow, trouble, joy] = [count(plain, sad), count(plain, bad), count(plain, good)]
  const balance = joy.said + trouble.denied - joy.denied - trouble.said - sorrow.said
  if (balance > 0) return 'good'
  if (balance === 0) return byGrammar && soundsBad.test(plain) ? 'bad' : undefined
  return sorrow.said > 0 ? 'sad' : 'bad'
}
