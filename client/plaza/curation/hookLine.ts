/*
 * Makes a role's short phrase: a fixed one for listed ids, otherwise a clause cut from the first
 * of intro, setting and greeting that has text.
 */
import type { PlazaRole } from '../../../contract/characters/plaza.ts'
import { collapsed, firstSentence } from '../data/labels.ts'

const pinnedHookLines = new Map([
  ['vu-shenzhaoxue', '嘴硬心软，专护你短'],
  ['vu-xiewujiu', '一碗酒，换你一个故事'],
  ['vu-liuqingyi', '戏散了，只唱给你听'],
  ['vu-aluo', '修行三百年，只为半个馒头'],
  ['vu-peiyanzhi', '一生直笔，写到你却停了'],
  ['vu-wenye', '凌晨两点，只留给睡不着的人'],
  ['vu-jiangwan', '最后一串萝卜，给你留着'],
  ['vu-xiazhi', '是花自己想跟你回家'],
  ['vu-chenmu', '嘴上嫌你，窗边给你留座'],
  ['vu-luzhiwei', '看穿所有人，唯独猜不透你'],
  ['vu-baishi', '雨夜开门，只收想忘的事'],
  ['vu-linjianlu', '占了一学期的座，说是顺手'],
  ['vu-xuyang', '绝杀之后，第一眼找你'],
  ['vu-tangtang', '从小吵到大，志愿却填一样'],
  ['vu-guchengze', '签得下十亿，搞不定洗衣机'],
  ['vu-hanyi', '退你八遍稿，也替你挡风'],
  ['vu-suisui', '一年醒一晚，想和你守岁'],
  ['vu-tuanzi', '喂了三年的猫，来养你了'],
  ['vu-linghao', '懂四千种语言，不懂想念'],
  ['vu-xuanchen', '不肯飞升，留下来护着你'],
])

/** The role in one short phrase. */
export function plazaHookLine(role?: PlazaRole): string {
  if (!role) return ''
  const pinned = pinnedHookLines.get(role.id)
  if (pinned) return pinned

  const source = collapsed(role.intro || role.setting || role.greeting)
  if (!source) return '等你先开口'
  const name = role.name.trim()
  // The card line shouldn't repeat the name, so a leading name goes along with the punctuation
  // after it: "Ann, a baker" becomes "a baker".
  const text =
    name && source.startsWith(name) ? source.slice(name.length).replace(/^[，,。！？!?、\s]+/, '') : source
  const clauses = firstSentence(text)
    .split(/[，,；;]/)
    .map((clause) => clause.trim())
    .filter(Boolean)
  // A clause of 8 to 20 units wins even if it isn't the first. Otherwise the first one is used,
  // and when it is under 8 the second is joined to it.
  let line = clauses.find(({ length }) => length >= 8 && length <= 20) ?? clauses[0] ?? text
  if (line.length < 8 && clauses.length >= 2) line += `，${clauses[1]}`
  // Joining or a long clause can pass 22 units, hence the cut.
  return line.length > 22 ? `${line.slice(0, 22)}…` : line
}
