/*
 * Serves the route that writes a persona for a price. The checked description goes to the model
 * inside a paid job, and the answer must pass a schema that cuts each field to its limit. The
 * rule-based draft passes the same schema, so the client gets one shape from both.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { PERSONA_PRICE } from '../../../contract/money/prices.ts'
import { engines } from '../../engines/engines.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { draftPersona } from './draftPersona.ts'

/**
 * Trimming comes before the length checks, so a description of spaces alone is refused.
 */
const Described = v.object({ description: v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(1000)) })

/**
 * The slice counts UTF-16 units and may cut an emoji in half; the replacement then removes the
 * lone half at the end, so the text can be one unit shorter than the limit.
 */
const cutTo = (length: number) =>
  v.pipe(
    v.string(),
    v.trim(),
    v.transform((text) => text.slice(0, length).replace(/\p{Surrogate}$/u, '')),
  )
/**
 * The anchors matter: "female" contains "male", and without them it would match the first entry.
 */
const genders = { male: /^(male|男)/i, female: /^(female|女)/i }
/**
 * For a model that writes the tags as one text: "静、静" becomes two tags here, and the set in the
 * schema below makes them one.
 */
const Separated = v.pipe(
  v.string(),
  v.transform((text) => text.split(/[,，、\s]+/)),
)

/** Within the limits of the editor's fields, whatever the model wrote. */
const Persona = v.object({
  name: v.pipe(cutTo(20), v.minLength(2)),
  gender: v.pipe(
    v.optional(cutTo(20), ''),
    v.transform((word) => Object.entries(genders).find(([, words]) => words.test(word))?.[0] ?? 'other'),
  ),
  identity: v.pipe(cutTo(30), v.minLength(1)),
  setting: v.pipe(cutTo(2000), v.minLength(1)),
  backstory: v.optional(cutTo(1000), ''),
  appearance: v.optional(cutTo(80), ''),
  tags: v.pipe(
    v.nullish(v.union([v.array(v.string()), Separated]), []),
    v.array(cutTo(8)),
    v.transform((tags) => [...new Set(tags.filter(Boolean))].slice(0, 8)),
  ),
})

const brief = `你是角色设计师。按用户的一句话描述，写出一个具体、可信、适合长期聊天的中文角色。只输出一个 JSON 对象：
name：2 到 20 字的名字
gender："male"、"female" 或 "other"
identity：身份，30 字以内
setting：人物设定，用第二人称写性格特点、行为习惯、说话方式、价值观、特长和弱点，200 到 500 字
backstory：背景故事，同样用第二人称写角色，把用户称作“对方”，100 到 300 字
appearance：外貌，80 字以内
tags：3 到 6 个性格标签的数组，每个 8 字以内`

/** Turns a one-line description into the fields of an agent. */
export function persona(service: Service) {
  const pay = paidWork(service)
  const models = engines(service)
  const routes = new Hono<{ Variables: { account: number } }>()

  routes.post('/generate-persona', loggedIn, async (c) => {
    const { description } = await checkedBody(c, Described, { error: '请输入 1000 字以内的描述' })
    const account = c.get('account')
    // Only a function, so that the payment decides when the model is asked.
    const write = () =>
      models.json(Persona, {
        account,
        purpose: 'persona',
        messages: [
          { role: 'system', content: brief },
          { role: 'user', content: description },
        ],
        // The first clause of a description can be longer than an identity may be, so the draft
        // needs cutting too.
        fallback: () => v.parse(Persona, draftPersona(description)),
      })
    const bill = { price: PERSONA_PRICE, category: 'agent', note: '智能生成人设' } as const
    // The balance is read when the answer is built, so it includes the charge for this persona.
    return pay.json(c, bill, write, (written) => ({
      status: 'ok',
      persona: written,
      credits: pay.balance(account),
    }))
  })
  return routes
}
