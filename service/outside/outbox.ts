import { appendFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Service } from '../service.ts'

/** While no sender is configured, what would go out as SMS or e-mail lands in a file and on the console. */
export function sendText({ settings, now }: Service, to: string, text: string) {
  const line = `${new Date(now()).toISOString()} ${to} ${text}`
  appendFileSync(join(settings.dataFolder, 'outbox.log'), `${line}\n`, { mode: 0o600 })
  console.log(`outbox: ${line}`)
}
