// For the backup's tests: an account that goes on apart on several devices and copies of their data folders.
import { isDeepStrictEqual } from 'node:util'
import { backupCloud } from '../../outside/backupCloud.ts'
import { pick, seededRandom } from '../../random.ts'
import { skills } from '../../store/characters/skills.ts'
import { momentPosts } from '../../store/life/momentPosts.ts'
import { credits } from '../../store/money/credits.ts'
import { HOUR_MS } from '../../time.ts'
import { listBackups, restoreBackup, saveBackup } from './cloudBackups.ts'
import { newBackupKey } from './keyring.ts'
import { cloudFolder, copyOf, type Phone, phone, rowsIn } from './testPhone.ts'

const MOST_SIDES = 4
const names = ['阿岚', '老莫', '小路', '顾砚']
/**
 * Picked from as a list, so a repeated entry is a weight: of twelve, three say something, two save
 * and two restore.
 */
const actions = [
  'say',
  'say',
  'say',
  'post',
  'buy',
  'save',
  'save',
  'restore',
  'restore',
  'import',
  'copy',
  'join',
]

/**
 * A device beside the record of what it ought to hold. `act` changes both in step, and `faultsOf`
 * compares them.
 */
interface Side {
  phone: Phone
  /** What it must hold: each text with the character it was said to, or '' for a post; and each purchase. */
  texts: Map<string, string>
  /**
   * Keyed by the text of the step, so that a purchase that comes in through several backups counts
   * once.
   */
  paid: Map<string, number>
}

function addAll<Value>(to: Map<string, Value>, from: Map<string, Value> = new Map()) {
  for (const [key, value] of from) to.set(key, value)
}

/** What is wrong with the side. */
function* faultsOf({ phone, texts, paid }: Side) {
  // The run's own texts begin with '#', which leaves out whatever else a phone holds.
  const stored = phone.all(`
    select content, key from chat_message join character on id = character_id where content like '#%'
    union all select content, '' from moment_post where content like '#%'`)
  // A map hides a text that was stored twice, which is why the number of rows is compared as well.
  const here = new Map(stored.map(({ content, key }) => [String(content), String(key)]))
  if (stored.length !== texts.size) yield `${stored.length} texts in place of ${texts.size}`
  for (const [text, name] of texts)
    if (here.get(text) !== name) yield `${text} is with ${here.get(text)}, not ${name}`

  const balance = [...paid.values()].reduce((sum, amount) => sum + amount, 500)
  const [ledger] = phone.all(`
    select total(amount) as sum, max(line) - min(line) + 1 - count(*) as gaps
    from credit_entry where account_id = ${phone.account}`)
  if (phone.balance() !== balance) yield `${phone.balance()} credits in place of ${balance}`
  if (!isDeepStrictEqual(ledger, { sum: balance, gaps: 0 })) yield `the ledger ${JSON.stringify(ledger)}`
  if (phone.all('pragma foreign_key_check').length > 0) yield 'a broken reference'
}

/** Gives the first step after which something was lost, changed its character or came twice, with all before it. */
export async function faultsInRandomRun(seed: number, steps: number) {
  // The clock draws from this generator too, so one more call of `now` shifts all the picks that
  // follow.
  const random = seededRandom(`copies ${seed}`)
  const folder = cloudFolder()
  const key = newBackupKey()
  let time = Date.now() + HOUR_MS // Ahead of the clock by which a phone's account is opened
  // Clocks that stand still or go back give the messages of two devices the same time
  const now = () => {
    // About one call in five goes back by 3 ms and the others go forward by less than 2, which is
    // some 0.2 ms ahead on average. Rounded down, two calls can give the same time.
    time += random() < 0.2 ? -3 : random() * 2
    return Math.floor(time)
  }
  const sides: Side[] = []
  const saved = new Map<string, Map<string, string>>()
  /** A restore brings the purchases of every device's newest backup. */
  const paidAnywhere = new Map<string, number>()

  function join(made: Phone, from?: Side) {
    made.service.now = now
    // The maps are copied, since a side and its copy go different ways from here.
    sides.push({ phone: made, texts: new Map(from?.texts), paid: new Map(from?.paid) })
  }

  async function act(side: Side, action: string, text: string) {
    const { phone: used, texts, paid } = side
    const { service, account, store } = used
    const cloud = backupCloud(service, account)
    if (action === 'say') {
      const name = pick(names, random)
      if (!used.character(name)) store.use(skills).add(account, name, { name }, now())
      used.say(name, text)
      texts.set(text, name)
    } else if (action === 'post') {
      store.use(momentPosts).add(account, { character: null, content: text }, now())
      texts.set(text, '')
    } else if (action === 'buy') {
      store.use(credits).give(account, text.length * 10, { category: 'topup', note: '充值' }, now())
      paid.set(text, text.length * 10)
    } else if (action === 'save') {
      // Outweighs even sixteen backward steps of 3 ms in a row, which could otherwise date this
      // backup before the last one.
      time += 50
      await saveBackup(service, account, cloud, key, {})
      // The backup just made is the one whose key isn't in `saved` yet, as all sides record theirs
      // there.
      const fresh = (await listBackups(cloud)).find((backup) => !saved.has(backup.key))
      saved.set(fresh?.key ?? '', new Map(texts))
      addAll(paidAnywhere, paid)
    } else if (action === 'restore' && saved.size > 0) {
      const backup = pick([...saved.keys()], random)
      await restoreBackup(service, account, cloud, key, backup)
      // A restore adds and takes nothing away, so the side now has to hold its own texts and those
      // of the backup.
      addAll(texts, saved.get(backup))
      addAll(paid, paidAnywhere)
      // The rows after the first restore are the measure for the second, which must leave them all
      // as they are.
      const once = rowsIn(store, account)
      await restoreBackup(service, account, cloud, key, backup)
      const changed = Object.entries(rowsIn(store, account)).filter(
        ([table, rows]) => !isDeepStrictEqual(rows, once[table]),
      )
      if (changed.length > 0) return [`the second restore changed ${changed.map(([table]) => table).join()}`]
    } else if (action === 'import') {
      const from = pick(sides, random)
      // The source may be the side itself. Its texts are expected afterwards but not its
      // purchases: an import leaves the credits alone.
      const { error } = await used.importing(await from.phone.exported())
      if (error) return [error]
      addAll(texts, from.texts)
    } else if (action === 'copy' && sides.length < MOST_SIDES) join(copyOf(used), side)
    else if (action === 'join' && sides.length < MOST_SIDES) join(phone(folder, 1))
    // Looks at the acting side alone; a fault in another one shows when its turn comes.
    return [...faultsOf(side)]
  }

  join(phone(folder))
  const log: string[] = []
  for (let step = 0; step < steps; step++) {
    const side = pick(sides, random)
    const action = pick(actions, random)
    log.push(`${sides.indexOf(side)} ${action}`)
    // The step's number makes each text unique, which the maps rely on.
    const faults = await act(side, action, `#${step}`)
    if (faults.length > 0) return [...log, ...faults]
  }
  return []
}
