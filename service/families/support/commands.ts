import { accounts } from '../../store/accounts.ts'
import { feedback, type StoredFeedback } from '../../store/feedback.ts'
import { localTime } from '../../store/localTime.ts'
import { redeemCodes } from '../../store/redeemCodes.ts'
import type { Store } from '../../store/store.ts'

const usage = `Usage: npm run operator -- COMMAND
  codes CREDITS [COUNT]   makes redeem codes and prints them, this once
  feedback [all]          lists the feedback that waits for an answer, or all of it
  reply NUMBER TEXT       answers one`

/** A command that can't be carried out; the message is for the operator. */
export class WrongCommand extends Error {}

function wholeNumber(text: string | undefined, name: string, most: number) {
  const number = /^\d+$/.test(text ?? '') ? Number(text) : 0
  if (number < 1 || number > most) throw new WrongCommand(`${name} must be a whole number from 1 to ${most}.`)
  return number
}

/** Users write these texts, and control characters in them would steer the operator's terminal. */
const printable = (text: string) => text.replace(/(?!\n)\p{Cc}/gu, ' ').replaceAll('\n', '\n    ')

function describe(store: Store, entry: StoredFeedback) {
  const sender = store.use(accounts).byId(entry.account_id)
  const details = Object.entries({
    from: sender?.phone ?? sender?.email,
    contact: entry.contact,
    text: entry.content,
    screenshot: store.use(feedback).screenshotPath(entry),
    reply: entry.reply,
  }).flatMap(([name, value]) => (value ? [`  ${name}: ${printable(value)}`] : []))
  return [`#${entry.id} ${localTime(entry.created_at)} ${entry.type}`, ...details].join('\n')
}

/** Carries out one of the operator's commands and gives what to print. */
export function runCommand(store: Store, [command, first, ...rest]: string[]): string {
  switch (command) {
    case 'codes': {
      const credits = wholeNumber(first, 'CREDITS', 1_000_000)
      const length = wholeNumber(rest[0] ?? '1', 'COUNT', 1000)
      return store
        .transaction(() => Array.from({ length }, () => store.use(redeemCodes).make(credits)))
        .join('\n')
    }
    case 'feedback': {
      const entries = store.use(feedback).ofAllAccounts(first === 'all')
      return entries.map((entry) => describe(store, entry)).join('\n\n') || 'No feedback.'
    }
    case 'reply': {
      const id = wholeNumber(first, 'NUMBER', Number.MAX_SAFE_INTEGER)
      const text = rest.join(' ').trim()
      if (!text) throw new WrongCommand('The reply has no text.')
      if (!store.use(feedback).answer(id, text)) throw new WrongCommand(`There is no feedback #${id}.`)
      return `Answered #${id}.`
    }
    default:
      throw new WrongCommand(usage)
  }
}
