import { appendFileSync, existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Service } from '../service.ts'

const fileOf = ({ settings }: Service) => join(settings.dataFolder, 'outbox.log')

/** While no sender is configured, what would go out as SMS or e-mail lands in a file and on the console. */
export function sendText(service: Service, to: string, text: string) {
  const line = `${new Date(service.now()).toISOString()} ${to} ${text}`
  appendFileSync(fileOf(service), `${line}\n`, { mode: 0o600 })
  console.log(`outbox: ${line}`)
}

/** Removes what was sent to these numbers and addresses, when their account is deleted. */
export function forgetTexts(service: Service, receivers: string[]) {
  const file = fileOf(service)
  if (!existsSync(file)) return
  const gone = receivers.map((receiver) => receiver.toLowerCase())
  const lines = readFileSync(file, 'utf8').split('\n')
  writeFileSync(
    file,
    lines.filter((line) => !gone.includes(line.split(' ')[1]?.toLowerCase() ?? '')).join('\n'),
  )
}
