// 100,000 messages and their ledger go to the cloud folder and come back on an empty data folder, while the service keeps answering.
import { FIRST_USER } from '../../tests/login.mjs'
import { timeBeside } from './support/serviceTime.mjs'
import { withFolder, withService } from './support/visit.mjs'

/** @typedef {import('./support/visit.mjs').Row} Row */

const MESSAGES = 100_000

/** Times one request to a service of its own. @param {string} path @param {Record<string, string>} settings */
const timed = (path, settings) =>
  withService(settings, async (address) => {
    /** @param {string} to @param {object} body */
    const post = (to, body, cookie = '') =>
      fetch(`${address}${to}`, {
        method: 'POST',
        headers: { origin: address, cookie, 'content-type': 'application/json' },
        body: JSON.stringify(body),
      })
    const login = await post('/api/server/login', {
      username: FIRST_USER.phone,
      password: FIRST_USER.password,
    })
    const cookie = login.headers.getSetCookie()[0]?.split(';')[0]
    const time = await timeBeside(address, async () =>
      (await post(path, { password: 'lantern7' }, cookie)).json(),
    )
    if (!time.result.success) throw new Error(`${path} failed: ${time.result.error}`)
    return time
  })

/** @returns {Promise<Row[]>} */
export const backupRows = () =>
  withFolder(async (cloud) => {
    const save = await timed('/api/backup/cloud-save', {
      BACKUP_DIR: cloud,
      SEED_LONG_CHAT: String(MESSAGES),
      SEED_LONG_LEDGER: String(MESSAGES / 2), // A line for every turn
    })
    const restore = await timed('/api/backup/cloud-restore', { BACKUP_DIR: cloud })
    if (restore.result.messages < MESSAGES)
      throw new Error(`Only ${restore.result.messages} messages came back`)
    return Object.entries({ backup: save, restore }).flatMap(([name, { took, longestWait }]) => [
      { name: `${name} of 100,000 messages`, value: took / 1000, limit: 10, unit: 's' },
      { name: `longest wait of others during the ${name}`, value: longestWait, limit: 100, unit: 'ms' },
    ])
  })
