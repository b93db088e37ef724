// npm run bench: what house limits are kept. Processor time and bytes are compared, never frames a second.
import { readdirSync } from 'node:fs'
import { startBrowser, startService } from './bench/visit.mjs'

/** @typedef {import('./bench/visit.mjs').Row} Row */

/** @param {string} address @returns {Promise<Row[]>} */
async function answerRows(address) {
  const times = []
  for (let count = 0; count < 200; count++) {
    const start = performance.now()
    await (await fetch(`${address}/api/version`)).json()
    times.push(performance.now() - start)
  }
  times.sort((one, other) => one - other)
  return [{ name: 'the service answers (median)', value: times[100] ?? 0, limit: 2, unit: 'ms' }]
}

const only = process.argv.slice(2)
const service = await startService()
const browser = await startBrowser()
/** @type {Row[]} */
const rows = []
try {
  if (!only.length) rows.push(...(await answerRows(service.address)))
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
    '': isOver(row) ? 'PASSED THE LIMIT' : 'ok',
  })),
)
process.exit(rows.some(isOver) ? 1 : 0)
