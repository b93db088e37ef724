// npm test: types, lint, unit tests and the build run side by side, then the browser tests on what was built.
import { spawn } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { resolve } from 'node:path'

const reports = resolve('node_modules/.tmp/reports')
rmSync(reports, { recursive: true, force: true })
mkdirSync(reports, { recursive: true })

const playwright = 'node_modules/@playwright/test/cli.js'

/** @param {string} name @param {string} script @param {string[]} args @returns {Promise<boolean>} */
function step(name, script, ...args) {
  const start = performance.now()
  // Playwright sets FORCE_COLOR itself and Node warns when NO_COLOR stands beside it.
  const plain = script === playwright ? { FORCE_COLOR: '0' } : { NO_COLOR: '1' }
  // No ENV_FILE: the flows expect a client built without the developer's own settings
  const env = {
    ...process.env,
    ...plain,
    ENV_FILE: '',
    PLAYWRIGHT_JSON_OUTPUT_FILE: `${reports}/browser.json`,
  }
  const child = spawn(process.execPath, [script, ...args], {
    env,
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  let output = ''
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (data) => (output += data))
  return new Promise((resolve) => {
    child.on('close', (code) => {
      const seconds = ((performance.now() - start) / 1000).toFixed(1)
      console.log(`== ${name}: ${code === 0 ? 'ok' : 'FAILED'} in ${seconds} s\n${output.trim()}\n`)
      resolve(code === 0)
    })
  })
}

/** @param {string} name */
function report(name) {
  try {
    return JSON.parse(readFileSync(`${reports}/${name}.json`, 'utf8'))
  } catch {
    return {}
  }
}

const built = step('build', 'node_modules/vite/bin/vite.js', 'build', '--app', '--logLevel', 'warn')
const results = await Promise.all([
  built,
  built.then((isBuilt) => isBuilt && step('build with open routes', 'tests/support/service.mjs')),
  step('types', 'node_modules/vue-tsc/bin/vue-tsc.js', '--build'),
  step('biome', 'node_modules/@biomejs/biome/bin/biome', 'check', '.'),
  step('oxlint', 'node_modules/oxlint/bin/oxlint', '--type-aware', '--deny-warnings'),
  step('layers', 'tools/layers/check.mjs'),
  step(
    'unit',
    'node_modules/vitest/vitest.mjs',
    'run',
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${reports}/unit.json`,
  ),
])
if (await built) results.push(await step('browser', playwright, 'test', '--reporter=list,json'))

const unit = report('unit')
const browser = report('browser').stats ?? {}
const passed = (unit.numPassedTests ?? 0) + (browser.expected ?? 0)
const failed = (unit.numFailedTests ?? 0) + (browser.unexpected ?? 0) + (browser.flaky ?? 0)
console.log(`On Node ${process.versions.node}:\n${passed} passed, ${failed} failed`)
process.exit(results.every(Boolean) && failed === 0 ? 0 : 1)
