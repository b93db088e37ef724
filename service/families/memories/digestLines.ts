import { textOf } from '../../../contract/fields.ts'
import { jsonIn } from '../../engines/checkedJson.ts'

const bullet = /^\s*(?:[-*·•–—]\s+|[-·•–—](?=\S)|\*(?!\*)|\d{1,3}[.、)）]\s*)/
/** "最终结果：" after thoughts that may be a list themselves. */
const announcement = /^.{0,20}(?:最终|结果|输出|答案|整理).{0,8}[:：]\s*$/
const heading =
  /[:：]$|^(?:关于|有关).{1,8}$|^(?:[你我]们?的?)?[^你我是叫在有对会爱怕不]{0,6}(?:喜好|偏好|爱好|经历|约定|人物|人|日子|日期|信息|习惯|情况|计划|家人|宠物|健康|饮食|工作|生活|关系|记忆|事实|总结|其他)$/
const nothing =
  /^[（(]?(?:无|没有|暂无|空|none|n\/a)(?:$|[，。.）)]|.{0,12}(?:事实|内容|信息|记忆|记录).{0,6}$)/i

const cleaned = (line: string) =>
  line
    .replace(bullet, '')
    .replace(/\*\*|__|`/g, '')
    .replace(/用户|^对方/g, '你')
    .replace(/^["“「](.*)["”」]$/, '$1')
    .trim()

/** The texts in a JSON answer, in whatever members they stand. */
function textsIn(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(textsIn)
  if (typeof value === 'object' && value) return Object.values(value).flatMap(textsIn)
  return textOf(value).split('\n').filter(Boolean)
}

/** The memories in a model's answer, which was asked for a plain list and may hold anything around it. */
export function digestLines(answer: string): string[] {
  const lines = answer.split('\n')
  const listed = lines.slice(lines.findLastIndex((line) => announcement.test(line)) + 1)
  const bulleted = listed.filter((line) => bullet.test(line))
  const json = bulleted.length ? undefined : jsonIn(answer)
  // Some models leave out the dashes. A refusal speaks of itself
  const plain = json
    ? textsIn(json)
    : listed.filter((line) => /^你(?!好|可以|需要|提供)[^？?]{3,80}$/.test(line.trim()))
  return (bulleted.length ? bulleted : plain)
    .filter((line) => !/^\*\*[^*]+\*\*[:：]?$/.test(line.trim()))
    .map(cleaned)
    .filter((line) => line.length > 1 && !heading.test(line) && !nothing.test(line))
}
