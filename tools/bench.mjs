// npm run bench: checks the speed and size limits. It compares processor time and bytes, never frames a second.
import { readdirSync } from 'node:fs'
import { startBrowser, withService } from './bench/support/visit.mjs'

/** @typedef {import('./bench/support/visit.mjs').Row} Row */

const LONG_LISTS = {
  SEED_LONG_CHAT: '100000',
  SEED_LONG_PLAZA: '10000',
  SEED_LONG_FEED: '10000',
  SEED_LONG_LEDGER: '100000',
}

const known = readdirSync(new URL('./bench/', import.meta.url)).flatMap(
  (file) => /^(.+)\.mjs$/.exec(file)?.[1] ?? [],
)
const subjects = process.argv.length > 2 ? process.argv.slice(2) : known
/** @type {Row[]} */
const rows = []
/** @type {string[]} */
const failed = []
await withService(LONG_LISTS, async (address) => {
  for (const subject of subjects) {
    // A browser each, so that a page left open by a failure doesn't weigh on the next subject
    const browser = await startBrowser()
    try {
      const measured = await import(`./bench/${subject}.mjs`)
      rows.push(...(await measured[`${subject}Rows`](browser.openPage, address)))
    } catch (failure) {
      console.error(failure)
      failed.push(subject)
    } finally {
      await browser.close()
    }
  }
})

const isOver = (/** @type {Row} */ row) => row.limit !== undefined && row.value > row.limit
console.table(
  rows.map((row) => ({
    measured: row.name,
    value: `${row.value < 100 ? Number(row.value.toPrecision(3)) : Math.round(row.value)} ${row.unit}`,
    limit: row.limit === undefined ? '' : `${row.limit} ${row.unit}`,
    '': isOver(row) ? 'OVER THE LIMIT' : 'ok',
  })),
)
if (failed.length) console.error(`Not measured: ${failed.join(', ')}`)
process.exit(failed.length || rows.some(isOver) ? 1 : 0)
