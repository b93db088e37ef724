// The size limits, held against what the last build recorded. Run by itself it prints the table.
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

/** @typedef {Record<string, number>} Scripts Gzipped bytes by file name. */

const LIMITS_KB = { login: 60, home: 115, screen: 50, game: 15 }

/** @returns {{ login: Scripts, home: Scripts, screens: Record<string, Scripts>, games: Record<string, Scripts> }} */
export const builtScripts = () => JSON.parse(readFileSync(`${process.env.DIST ?? 'dist'}/sizes.json`, 'utf8'))

/** @param {string} name @param {Scripts} scripts @param {number} limit */
function row(name, scripts, limit) {
  const value = Object.values(scripts).reduce((sum, bytes) => sum + bytes, 0) / 1000
  return { name, value, limit, unit: 'kB gz' }
}

const gameSizeRows = () =>
  Object.entries(builtScripts().games).map(([page, scripts]) =>
    row(`${page}, JavaScript`, scripts, LIMITS_KB.game),
  )

/** The login page, home, every screen of the route table (the heaviest first), then the game pages. */
export function sizeRows() {
  const { login, home, screens } = builtScripts()
  return [
    row('login page, JavaScript', login, LIMITS_KB.login),
    row('home, JavaScript', home, LIMITS_KB.home),
    ...Object.entries(screens)
      .map(([screen, scripts]) => row(`first visit of ${screen} adds`, scripts, LIMITS_KB.screen))
      .sort((a, b) => b.value - a.value),
    ...gameSizeRows(),
  ]
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const rows = sizeRows()
  for (const { name, value, limit, unit } of rows) {
    console.log(
      `${value.toFixed(1).padStart(6)} of ${limit} ${unit}  ${name}${value > limit ? '  OVER THE LIMIT' : ''}`,
    )
  }
  process.exit(rows.some(({ value, limit }) => value > limit) ? 1 : 0)
}
