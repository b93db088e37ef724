// npm run bench: what house limits are kept. Processor time and bytes are compared, never frames a second.
import { readdirSync } from 'node:fs'
import { startBrowser, startService } from './bench/visit.mjs'

/** @typedef {import('./bench/visit.mjs').Row} Row */

const only = process.argv.slice(2)
const service = await startService()
const browser = await startBrowser()
/** @type {Row[]} */
const rows = []
try {
  for (const file of readdirSync(new URL('./bench/', import.meta.url))) {
    const name = file.replace('.mjs', '')
    if (name === 'visit' || !file.endsWith('.mjs') || (only.length && !only.includes(name))) continue
    const measured = await import(`./bench/${file}`)
    rows.push(...(await measured[`${name}Rows`](browser.openPage, service.address)))
  }
} finally {
  await browser.close()
  await service.stop()
}

const isOver = (/** @type {Row} */ row) => row.limit !== undefined && row.value > row.limit
console.table(
  rows.map((row) => ({
    measured: row.name,
    value: `${row.value.toFixed(row.value < 10 ? 2 : 0)} ${row.unit}`,
    limit: row.limit === undefined ? '' : `${row.limit} ${row.unit}`,
    '': isOver(row) ? 'OVER THE LIMIT' : 'ok',
  })),
)
process.exit(rows.some(isOver) ? 1 : 0)
