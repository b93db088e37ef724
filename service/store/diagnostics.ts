import { logFailure } from '../wrongSetting.ts'
import type { Store } from './store.ts'

const most = 200

interface Failure {
  at: number
  /** Which request or task it was. */
  source: string
  message: string
  stack: string
}

export interface ModelCall {
  at: number
  /** "chat", "test" … */
  purpose: string
  model: string
  milliseconds: number
  input_tokens: number
  cached_tokens: number
  output_tokens: number
  /** Empty when it was answered. */
  error: string
}

/** Logins inside addresses, tokens, and the keys that model providers like to repeat in their error texts. */
const withoutSecrets = (text: string) =>
  text
    .slice(0, 4000)
    .replace(/\/\/[^\s/]+@/g, '//…@')
    .replace(/(?<![\w-])eyJ[\w-]+\.[\w-]+(\.[\w-]+)?/g, '…')
    .replace(/\b(Bearer|Basic) +\S+/gi, '$1 …')
    .replace(/\b(sk|key|ak)-[\w*-]{4,}/gi, '…')
    .replace(/((?:api[_-]?key|token|password|secret)["']?\s*[:=]\s*["']?)[^\s"'&,}]+/gi, '$1…')

/** What went wrong, and how the models answered; the newest records of each, without keys and tokens. */
export function diagnostics(store: Store) {
  const { db } = store
  const addFailure = db.prepare(
    'insert into failure (account_id, at, source, message, stack) values (?, ?, ?, ?, ?)',
  )
  const failures = db.prepare(`
    select at, source, message, stack from failure where account_id = ? or account_id is null
    order by id desc limit ?`)
  const clearFailures = db.prepare(`delete from failure where id <= (select max(id) from failure) - ${most}`)
  const addCall = db.prepare(
    `insert into model_call
    (account_id, at, purpose, model, milliseconds, input_tokens, cached_tokens, output_tokens, error)
    select id, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9 from account where id = ?1`,
  )
  const calls = db.prepare('select * from model_call where account_id = ? order by id desc limit ?')
  const clearCalls = db.prepare(
    `delete from model_call where account_id = ?1
    and id <= (select id from model_call where account_id = ?1 order by id desc limit 1 offset ${most})`,
  )

  return {
    /** Every account sees a failure that belongs to none. Its message may quote anyone's data, so only its kind is kept. */
    noteFailure(account: number | undefined, source: string, failure: unknown, now: number) {
      const error = failure instanceof Error ? failure : new Error(String(failure))
      const { message, stack = '' } =
        account === undefined ? { message: `${error.name}（详情见服务的控制台输出）`, stack: '' } : error
      const [told, where] = [withoutSecrets(message).slice(0, 300), withoutSecrets(stack).slice(0, 2000)]
      try {
        addFailure.run(account ?? null, now, source, told, where)
        clearFailures.run()
      } catch (second) {
        logFailure('A failure could not be noted', second) // Recording can fail too, for example when the original failure was a full disk
      }
    },
    failures: (account: number, last: number) => failures.all(account, last) as unknown as Failure[],
    /** Notes nothing for an account that was deleted while its call ran. */
    noteModelCall(account: number, call: ModelCall) {
      addCall.run(
        account,
        call.at,
        call.purpose,
        call.model,
        Math.round(call.milliseconds),
        call.input_tokens,
        call.cached_tokens,
        call.output_tokens,
        withoutSecrets(call.error).slice(0, 300),
      )
      clearCalls.run(account)
    },
    modelCalls: (account: number, last: number) => calls.all(account, last) as unknown as ModelCall[],
  }
}
