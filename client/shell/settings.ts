import type { AppSettings } from '../../contract/settings.ts'
import { jsonPost } from '../kit/jsonPost.ts'
import { authFetch } from './requests/authFetch.ts'
import { judgeReply } from './requests/replies.ts'

export type { AppSettings }

/** The settings as the service has them now. Rejects when they can't be read: show defaults, or what was shown before. */
export async function readSettings(): Promise<AppSettings> {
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
  return record
}

let last: Promise<unknown> = Promise.resolve()

/**
 * The only way to write settings: `changeSettings((settings) => ({ ...settings, theme: 'dark' }))`. The service stores
 * the record whole, so each change starts from what is stored, one after another, and keeps the fields it doesn't know.
 * Gives the new record; rejects, with nothing written, when the settings can't be read.
 */
export function changeSettings(change: (settings: AppSettings) => AppSettings): Promise<AppSettings> {
  const write = async () => {
    const next = change(await readSettings())
    const response = await authFetch('/api/settings', jsonPost(next), { silent: true })
    const judged = judgeReply(await response.json().catch(() => ({})), '设置保存失败')
    if (!judged.done) throw new Error(judged.text)
    if (!response.ok) throw new Error('设置保存失败')
    return next
  }
  const done = last.then(write)
  last = done.catch(() => {}) // The caller gets the rejection; the queue goes on
  return done
}

/** A copy of a switch map such as `chat_nosplit_agents`; it holds only the keys that are on. */
export function withSwitch(map: Record<string, boolean> | undefined, key: string, isOn: boolean) {
  const { [key]: _old, ...others } = map ?? {}
  return isOn ? { ...others, [key]: true } : others
}
