// 100,000 messages go to the cloud folder and come back on an empty data folder, while the service keeps answering.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { FIRST_USER } from '../../tests/login.mjs'
import { startService } from '../../tests/service.mjs'

/** @typedef {import('./visit.mjs').Row} Row */

const MESSAGES = 100_000

/**
 * Times one request to a service of its own, and the slowest answer to others meanwhile.
 * @param {string} path @param {Record<string, string>} settings
 */
async function timed(path, settings) {
  const { address, stop } = await startService(settings)
  /** @param {string} to @param {object} body */
  const post = (to, body, cookie = '') =>
    fetch(`${address}${to}`, {
      method: 'POST',
      headers: { origin: address, cookie, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    })
  try {
    const login = await post('/api/server/login', {
      username: FIRST_USER.phone,
      password: FIRST_USER.password,
    })
    const cookie = login.headers.getSetCookie()[0]?.split(';')[0]
    const start = performance.now()
    const work = { isOver: false }
    const answer = post(path, { password: 'lantern7' }, cookie).finally(() => {
      work.isOver = true
    })
    let longestWait = 0
    while (!work.isOver) {
      const asked = performance.now()
      await (await fetch(`${address}/api/health`)).text()
      longestWait = Math.max(longestWait, performance.now() - asked)
    }
    const reply = await (await answer).json()
    if (!reply.success) throw new Error(`${path} failed: ${reply.error}`)
    return { seconds: (performance.now() - start) / 1000, longestWait, reply }
  } finally {
    await stop()
  }
}

/** @returns {Promise<Row[]>} */
export async function backupRows() {
  const folder = await mkdtemp(join(tmpdir(), 'bench-'))
  const phone = (/** @type {string} */ name) => ({
    BACKUP_DIR: join(folder, 'cloud'),
    DATA_DIR: join(folder, name),
  })
  try {
    const save = await timed('/api/backup/cloud-save', { ...phone('old'), SEED_LONG_CHAT: String(MESSAGES) })
    const restore = await timed('/api/backup/cloud-restore', phone('new'))
    if (restore.reply.messages < MESSAGES)
      throw new Error(`Only ${restore.reply.messages} messages came back`)
    return [
      { name: 'backup of 100,000 messages', value: save.seconds, limit: 10, unit: 's' },
      { name: 'longest wait of others during it', value: save.longestWait, limit: 100, unit: 'ms' },
      { name: 'restore of 100,000 messages', value: restore.seconds, limit: 10, unit: 's' },
      // The merge is a single transaction, so that it happens wholly or not at all
      { name: 'longest wait of others during it', value: restore.longestWait, limit: 500, unit: 'ms' },
    ]
  } finally {
    await rm(folder, { recursive: true })
  }
}
