/*
 * Carries out the operator's command-line tasks on the store: making redeem codes, answering
 * feedback, and reviewing task submissions and plaza roles. `runCommand` takes the split
 * arguments, checks them, calls the matching store and returns the text to print; it prints
 * nothing itself. Bad input of any kind ends in a `WrongCommand` whose message is meant to be
 * read. The describing helpers turn stored entries into indented blocks, with users' texts passed
 * through `printable`.
 */
import { approveSubmission } from '../../outside/activities/tasks.ts'
import { accounts } from '../../store/accounts/accounts.ts'
import { feedback, type StoredFeedback } from '../../store/accounts/feedback.ts'
import { activitySubmissions, type StoredSubmission } from '../../store/activities/activitySubmissions.ts'
import { plazaRoles, type StoredRole } from '../../store/characters/plazaRoles.ts'
import { files } from '../../store/files.ts'
import { localTime } from '../../store/localTime.ts'
import { redeemCodes } from '../../store/money/redeemCodes.ts'
import type { Store } from '../../store/store.ts'
import { wordsOf } from '../plaza/review.ts'

const usage = `Usage: npm run operator -- COMMAND
  codes CREDITS [COUNT]   makes redeem codes and prints them, this once
  feedback [all]          lists the feedback that waits for an answer, or all of it
  reply NUMBER TEXT       answers one
  submissions             lists the task submissions that wait for their review
  approve NUMBER [CREDITS] pays one, by default the reward of its platform or task
  reject NUMBER REASON    turns one down
  plaza                   lists the plaza's roles that wait for a review or were reported
  list-role ID            makes a role public and settles its reports
  unlist-role ID REASON   takes a role out of the plaza`

/** A command that can't be carried out; the message is for the operator. */
export class WrongCommand extends Error {}

/**
 * Missing text, signs, decimals and forms like 1e3 become 0, which the lower bound then refuses,
 * so one message covers every case. Numbers too long to be exact round to a value above the safe
 * maximum and are refused as well.
 */
function wholeNumber(text: string | undefined, name: string, most: number) {
  const number = /^\d+$/.test(text ?? '') ? Number(text) : 0
  if (number < 1 || number > most) throw new WrongCommand(`${name} must be a whole number from 1 to ${most}.`)
  return number
}

/** Users write these texts, and control characters in them would steer the operator's terminal. */
const printable = (text: string) => text.replace(/(?!\n)\p{Cc}/gu, ' ').replaceAll('\n', '\n    ')

/**
 * Leaves out details that are empty, null or undefined, so callers can pass optional fields as
 * they are. Further lines of a value are indented by `printable`, which keeps them visibly inside
 * their entry.
 */
function entryText(heading: string, details: Record<string, string | null | undefined>) {
  const lines = Object.entries(details).flatMap(([name, value]) =>
    value ? [`  ${name}: ${printable(value)}`] : [],
  )
  return [heading, ...lines].join('\n')
}

/**
 * The sender is looked up by account and may be gone, in which case the `from` line is dropped.
 * The phone number is preferred to the email address.
 */
function describe(store: Store, entry: StoredFeedback) {
  const sender = store.use(accounts).byId(entry.account_id)
  return entryText(`#${entry.id} ${localTime(entry.created_at)} ${entry.type}`, {
    from: sender?.phone ?? sender?.email,
    contact: entry.contact,
    text: entry.content,
    screenshot: store.use(feedback).screenshotPath(entry),
    reply: entry.reply,
  })
}

/**
 * Without a platform there is no `post` line, and without a screenshot no path is looked up.
 */
function describeSubmission(store: Store, entry: StoredSubmission) {
  return entryText(`#${entry.id} ${entry.day} ${entry.activity_id}`, {
    post: entry.platform && `${entry.platform}, ${entry.metric_value}, ${entry.link}`,
    text: entry.text,
    screenshot: entry.screenshot && store.use(files).pathOf(entry.account_id, entry.screenshot),
  })
}

/**
 * Searches only the submissions still waiting, so one that has been decided can't be approved or
 * rejected again by its number. Throws if there is no match.
 */
function pendingSubmission(store: Store, number?: string) {
  const id = wholeNumber(number, 'NUMBER', Number.MAX_SAFE_INTEGER)
  const submission = store
    .use(activitySubmissions)
    .pending()
    .find((entry) => entry.id === id)
  if (!submission) throw new WrongCommand(`No submission #${id} waits for its review.`)
  return submission
}

/**
 * One role with its words and each report on a line of its own. The heading is cleaned too,
 * because it includes the free-text reason of the review.
 */
function describeRole({ publicId, review, listing, data, reports }: StoredRole & { reports: string[] }) {
  const details = [`text: ${wordsOf(listing, data)}`, ...reports.map((reason) => `report: ${reason}`)]
  const heading = printable(`${publicId} ${review.status} ${review.reason}`)
  return [heading, ...details.map((detail) => `  ${printable(detail)}`)].join('\n')
}

/** Carries out one of the operator's commands and gives what to print. */
export function runCommand(store: Store, [command, first, ...rest]: string[]): string {
  switch (command) {
    case 'codes': {
      // At most 1,000 codes of at most 1,000,000 credits each, which bounds what a mistyped number
      // can do.
      const credits = wholeNumber(first, 'CREDITS', 1_000_000)
      const length = wholeNumber(rest[0] ?? '1', 'COUNT', 1000)
      // One transaction covers the batch, so the codes are handed over for printing after the last
      // one has been made.
      return store
        .transaction(() => Array.from({ length }, () => store.use(redeemCodes).make(credits)))
        .join('\n')
    }
    case 'feedback': {
      // Any word other than `all` is ignored and gives the waiting feedback.
      const entries = store.use(feedback).ofAllAccounts(first === 'all')
      return entries.map((entry) => describe(store, entry)).join('\n\n') || 'No feedback.'
    }
    case 'reply': {
      const id = wholeNumber(first, 'NUMBER', Number.MAX_SAFE_INTEGER)
      // The shell has split the reply into words, so they are joined again with single spaces. A
      // reply of nothing but spaces counts as empty.
      const text = rest.join(' ').trim()
      if (!text) throw new WrongCommand('The reply has no text.')
      if (!store.use(feedback).answer(id, text)) throw new WrongCommand(`There is no feedback #${id}.`)
      return `Answered #${id}.`
    }
    case 'submissions': {
      const entries = store.use(activitySubmissions).pending()
      return entries.map((entry) => describeSubmission(store, entry)).join('\n\n') || 'No submissions.'
    }
    case 'approve': {
      // Left undefined, the amount is decided by `approveSubmission`. An explicit 0 is refused by
      // `wholeNumber`, so it can't be used to approve without paying.
      const reward = rest[0] === undefined ? undefined : wholeNumber(rest[0], 'CREDITS', 1_000_000)
      // The lookup belongs inside the transaction, so that the check that the submission is still
      // waiting and the payment happen together. If it throws, nothing has been paid.
      store.transaction(() => approveSubmission(store, pendingSubmission(store, first), Date.now(), reward))
      return `Approved #${first}.`
    }
    case 'reject': {
      // Checked before the submission is looked up, so a missing reason is reported first, even
      // for a wrong number.
      const reason = rest.join(' ').trim()
      if (!reason) throw new WrongCommand('The user needs a reason.')
      store.transaction(() =>
        store.use(activitySubmissions).reject(pendingSubmission(store, first).id, reason),
      )
      return `Rejected #${first}.`
    }
    case 'plaza':
      return store.use(plazaRoles).toReview().map(describeRole).join('\n\n') || 'No roles to review.'
    case 'list-role':
    case 'unlist-role': {
      // Both commands share the lookup and the decision. A reason is required only for taking a
      // role out; when listing one it may be '' and is stored as given.
      const role = store.use(plazaRoles).find(first ?? '')
      const reason = rest.join(' ').trim()
      if (!role) throw new WrongCommand('There is no role with this id.')
      if (command === 'unlist-role' && !reason) throw new WrongCommand('The author has to be told a reason.')
      const status = command === 'list-role' ? 'approved' : 'rejected'
      store.use(plazaRoles).decide(role.id, { status, reason })
      return `${role.publicId} is ${status}.`
    }
    // Also reached when no command was given.
    default:
      throw new WrongCommand(usage)
  }
}
