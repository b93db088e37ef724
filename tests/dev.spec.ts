/*
 * Starts the development server as a process of its own, reads its address from the output and
 * requests the page, the scripts it names and one path of the service. The process is ended even
 * when a check fails.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { expect, test } from './support/support.ts'

test('`npm run dev` serves the page with its scripts, and the service beside them', async ({
  request,
  dataFolder,
}) => {
  test.slow()
  // Colours are switched off because their control codes would end up in the address, which is
  // matched as everything up to the next blank.
  const vite = spawn(
    process.execPath,
    ['node_modules/vite/bin/vite.js', '--host', '127.0.0.1', '--bypass-lock'],
    {
      env: {
        ...process.env,
        PORT: '0',
        ENV_FILE: '',
        DATA_DIR: `${dataFolder}/dev`,
        FORCE_COLOR: undefined,
        NO_COLOR: '1',
      },
      stdio: ['ignore', 'pipe', 'inherit'],
    },
  )
  try {
    let said = ''
    vite.stdout.on('data', (data) => (said += data))
    await expect.poll(() => said, { timeout: 30_000 }).toMatch(/http:\S+/)
    const address = /http:\S+/.exec(said)?.[0] ?? ''
    const page = await (await request.get(address)).text()
    const scripts = [...page.matchAll(/<script[^>]* src="([^"]+)"/g)].map(([, source = '']) => source)
    expect(scripts.length).toBeGreaterThan(1)
    for (const path of [...scripts, '/api/version']) {
      const answer = await request.get(new URL(path, address).href)
      // The type is checked besides the status, since an HTML page sent with status 200 would not
      // be a script.
      expect(answer.headers()['content-type'], path).toMatch(/javascript|json/)
      expect(answer.status(), path).toBe(200)
    }
  } finally {
    vite.kill()
    // `kill` only sends the signal; the process is gone once it has reported its exit.
    await once(vite, 'exit')
  }
})
