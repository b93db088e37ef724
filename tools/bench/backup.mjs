// 100,000 messages and their ledger go to the cloud folder, come back on an empty data folder and are deleted with their
// account, while the service keeps answering.
import { FIRST_USER } from '../../tests/support/login.mjs'
import { timeBeside } from './support/serviceTime.mjs'
import { withFolder, withService } from './support/visit.mjs'

/** @typedef {import('./support/visit.mjs').Row} Row */

const MESSAGES = 100_000
const password = 'lantern7'

/** Logs the first user in, and gives the function that times a request of theirs. @param {string} address */
async function timerFor(address) {
  /** @param {string} path @param {object} body */
  const post = (path, body, cookie = '') =>
    fetch(`${address}${path}`, {
      method: 'POST',
      headers: { origin: address, cookie, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    })
  const login = await post('/api/server/login', { username: FIRST_USER.phone, password: FIRST_USER.password })
  const cookie = login.headers.getSetCookie()[0]?.split(';')[0]
  /** @param {string} path @param {object} body */
  return async (path, body) => {
    const time = await timeBeside(address, async () => (await post(path, body, cookie)).json())
    if (!time.result.success) throw new Error(`${path} failed: ${time.result.error}`)
    return time
  }
}

/** @returns {Promise<Row[]>} */
export const backupRows = () =>
  withFolder(async (cloud) => {
    const seeds = { SEED_LONG_CHAT: String(MESSAGES), SEED_LONG_LEDGER: String(MESSAGES / 2) }
    const backup = await withService({ BACKUP_DIR: cloud, ...seeds }, async (address) =>
      (await timerFor(address))('/api/backup/cloud-save', { password }),
    )
    const later = await withService({ BACKUP_DIR: cloud }, async (address) => {
      const timed = await timerFor(address)
      const restore = await timed('/api/backup/cloud-restore', { password })
      if (restore.result.messages < MESSAGES)
        throw new Error(`Only ${restore.result.messages} messages came back`)
      return { restore, deletion: await timed('/api/user/delete-account', { confirm: true }) }
    })
    return Object.entries({ backup, ...later }).flatMap(([name, { took, longestWait }]) => [
      { name: `${name} of 100,000 messages`, value: took / 1000, limit: 10, unit: 's' },
      { name: `longest wait of others during the ${name}`, value: longestWait, limit: 100, unit: 'ms' },
    ])
  })
