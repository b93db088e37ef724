import { type AppSettings, settingsVersion } from '../../contract/account/settings.ts'
import { jsonPost } from '../kit/jsonPost.ts'
import { authFetch } from './requests/authFetch.ts'
import { judgeReply } from './requests/replies.ts'
import { carriedOutAnew } from './requests/requestTable.ts'

export type { AppSettings }

/** How often a change starts anew because another device was faster. */
const MOST_TRIES = 5

async function readRecord() {
  const response = await authFetch('/api/settings', {}, { silent: true })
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
    const post = jsonPost(next)
    const headers = { ...post.headers, ...carriedOutAnew(), ...(version && { [settingsVersion]: version }) }
    const response = await authFetch('/api/settings', { ...post, headers }, { silent: true })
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
