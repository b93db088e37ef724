// Starts the built service for browser flows and benchmarks.
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, renameSync, rmSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { DEVELOPER, FIRST_USER } from './login.mjs'

const BUILD = process.env.DIST ?? 'dist'

/** The folder of a build whose closed routes are open. Made on first use; the next ordinary build removes it. */
export function openRoutesBuild() {
  const folder = `${BUILD}/open-routes`
  if (existsSync(folder)) return folder
  const draft = `${folder}-${process.pid}`
  const build = ['node_modules/vite/bin/vite.js', 'build', '--app', '--logLevel', 'error', '--bypass-lock']
  execFileSync(process.execPath, build, {
    env: { ...process.env, DIST: draft, ENV_FILE: '', VITE_OPEN_ROUTES: '1' },
  })
  try {
    renameSync(draft, folder)
  } catch {
    rmSync(draft, { recursive: true }) // Another worker was faster
  }
  return folder
}

/** @param {Record<string, string>} settings @param {string} [build] */
export async function startService(settings, build = BUILD) {
  const child = spawn(process.execPath, [`${build}/service/main.js`], {
    env: {
      ...process.env,
      PORT: '0',
      ENV_FILE: '', // No test may call the developer's own model
      MODEL_BASE_URL: '',
      SPEECH_BASE_URL: '',
      MUSIC_CATALOGUES: 'off',
      CODES_PER_HOUR: '10000', // Every test registers a user of its own
      DEVELOPER_PASSWORD: DEVELOPER.password,
      FIRST_USER_PHONE: FIRST_USER.phone,
      FIRST_USER_PASSWORD: FIRST_USER.password,
      ...settings,
    },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const ended = once(child, 'exit')
  /** @type {string} */
  const address = await new Promise((resolve, reject) => {
    let said = ''
    child.stdout.on('data', (data) => {
      said += data
      const found = /ready (http\S+?)\/?\s/.exec(said)?.[1]
      if (found) resolve(found)
    })
    child.once('exit', () => reject(new Error(`The service did not start: ${said}`)))
  })
  return {
    address,
    stop: async () => {
      child.kill()
      await ended
    },
  }
}

// `npm test` makes that build ahead, beside the type check, so that no flow waits for it
if (process.argv[1] === fileURLToPath(import.meta.url)) openRoutesBuild()
