// Makes a fresh clone ready with nothing but Node and npm: node tools/ready.mjs [install] [build] [chromium]
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

process.chdir(fileURLToPath(new URL('..', import.meta.url)))

/** @param {string} reason @returns {never} */
function giveUp(reason) {
  console.error(reason)
  process.exit(1)
}

/** @param {string} command @param {string[]} args */
function run(command, args) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit' })
  if (error) giveUp(`${command} can't be started: ${error.message}`)
  if (status !== 0) process.exit(1) // The command has printed its own error
}

/** The build and test tools need one of these, and fail without saying so. */
function checkNode() {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
  const isFit = major >= 24 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)
  if (!isFit) giveUp(`This needs Node 20.19+, 22.12+ or 24+; here runs ${process.versions.node}.`)
}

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
      giveUp('The browser tests need Chromium: put it on PATH or name it in $CHROMIUM.')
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
      'fonts-noto-color-emoji',
    ])
  },
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  checkNode()
  for (const step of process.argv.slice(2)) steps[/** @type {keyof typeof steps} */ (step)]()
}
