import { type AppSettings, settingsVersion } from '../../contract/account/settings.ts'
import { judgeReply } from './requests/replies.ts'
import { send } from './requests/send.ts'

export type { AppSettings }

/** How often a change starts anew because another device was faster. */
const MOST_TRIES = 5

async function readRecord() {
  const response = await send(['GET', '/api/settings'])
  const record: unknown = await response.json()
  if (
    !response.ok ||
    typeof record !== 'object' ||
    record === null ||
    Array.isArray(record) ||
    'error' in record
  )
    throw new Error('设置读取失败')
  return { record: record as AppSettings, version: response.headers.get(settingsVersion) }
}

/** The settings as the service has them now. Rejects when they can't be read: show defaults, or what was shown before. */
export const readSettings = async () => (await readRecord()).record

let last: Promise<unknown> = Promise.resolve()

/**
 * The only way to write settings: `changeSettings((settings) => ({ ...settings, theme: 'dark' }))`. The service stores
 * the record whole, so each change starts from what is stored, one after another, and keeps the fields it doesn't know;
 * it is made again when another device wrote in between.
 * Gives the new record; rejects, with nothing written, when the settings can't be read.
 */
export function changeSettings(change: (settings: AppSettings) => AppSettings): Promise<AppSettings> {
  const write = async (tries = 1): Promise<AppSettings> => {
    const { record, version } = await readRecord()
    const next = change(record)
    const seen = version ? { [settingsVersion]: version } : undefined
    const response = await send(['sets', 'POST', '/api/settings', next, seen])
    if (response.status === 412 && tries < MOST_TRIES) return write(tries + 1)
    const judged = judgeReply(await response.json().catch(() => ({})), '设置保存失败')
    if (!judged.done) throw new Error(judged.text)
    if (!response.ok) throw new Error('设置保存失败')
    return next
  }
  const done = last.then(() => write())
  last = done.catch(() => {}) // The caller gets the rejection; the queue goes on
  return done
}

/** A copy of a switch map such as `chat_nosplit_agents`; it holds only the keys that are on. */
export function withSwitch(map: Record<string, boolean> | undefined, key: string, isOn: boolean) {
  const { [key]: _old, ...others } = map ?? {}
  return isOn ? { ...others, [key]: true } : others
}
