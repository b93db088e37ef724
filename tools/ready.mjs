// Makes a fresh clone ready with nothing but Node and npm: node tools/ready.mjs [install] [build] [chromium]
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

process.chdir(fileURLToPath(new URL('..', import.meta.url)))

/** @param {string} command @param {string[]} args */
const run = (command, args) => execFileSync(command, args, { stdio: 'inherit' })

/** The browser for tests: $CHROMIUM, or the first known name on PATH. The headless shell is three times as fast. */
export function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  const names = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome', 'chrome']
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find((path) => existsSync(path))
}

const steps = {
  install() {
    const stamp = 'node_modules/.installed'
    const lock = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex')
    if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return
    const args = ['ci', '--no-audit', '--no-fund', '--loglevel=error']
    const npm = process.env.npm_execpath
    if (npm) run(process.execPath, [npm, ...args])
    else run('npm', args)
    writeFileSync(stamp, lock)
  },
  build() {
    run(process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--app', '--logLevel', 'warn'])
  },
  chromium() {
    if (findChromium()) return
    if (process.getuid?.() !== 0 || !existsSync('/usr/bin/apt-get')) {
      throw new Error('The browser tests need Chromium: put it on PATH or name it in $CHROMIUM.')
    }
    const quiet = ['-qq', '-o', 'Dpkg::Use-Pty=0']
    run('apt-get', [...quiet, 'update'])
    run('apt-get', [
      ...quiet,
      'install',
      '-y',
      '--no-install-recommends',
      'chromium-headless-shell',
      'fonts-wqy-microhei',
    ])
  },
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  for (const step of process.argv.slice(2)) steps[/** @type {keyof typeof steps} */ (step)]()
}
