import type { Context } from 'hono'
import * as v from 'valibot'
import { Refusal } from '../../guards/refusal.ts'
import { jsonLimits, readJson } from '../../guards/requestBody.ts'
import { textUpTo, trimmedUpTo } from '../../guards/schemas.ts'

/** What people type into the login page; the rules are the same there. */
export const Text = v.optional(trimmedUpTo(128), '')
export const Phone = v.pipe(v.string(), v.trim(), v.regex(/^1[3-9]\d{9}$/, '手机号格式不正确'))
export const Email = v.pipe(
  v.string(),
  v.trim(),
  v.toLowerCase(),
  v.maxLength(128, '邮箱过长'),
  v.regex(/^[\w.+-]+@[\w-]+(\.[\w-]+)+$/, '邮箱格式不正确'),
)
export const Code = v.pipe(
  v.string(),
  v.trim(),
  v.nonEmpty('请输入验证码'),
  v.maxLength(16, '验证码错误或已过期'),
)
export const Password = v.pipe(
  v.string(),
  v.minLength(6, '密码至少6个字符'),
  v.maxLength(16, '密码最多16个字符'),
  v.regex(/[a-z]/i, '密码需要至少一个字母'),
  v.regex(/\d/, '密码需要至少一个数字'),
)
/** For accounts that came without a password. */
export const FirstPassword = v.pipe(
  v.string(),
  v.regex(/^(?=.*[a-z])(?=.*\d)[a-z\d]{6,16}$/i, '密码需 6-16 位，且同时包含字母和数字'),
)
/** An existing password may be older than the rules. */
export const TypedPassword = v.optional(textUpTo(64), '')

/** The posted entries; the refusal tells the first one that is wrong in that entry's own words. */
export async function readEntries<Schema extends v.GenericSchema>(
  c: Context,
  schema: Schema,
): Promise<v.InferOutput<Schema>> {
  const body = await readJson(c, jsonLimits.small)
  const checked = v.safeParse(schema, body, { message: '参数错误', abortEarly: true })
  if (!checked.success) throw new Refusal(400, checked.issues[0].message)
  return checked.output
}
