/*
 * Runs the game routes against a test service whose storage folder holds a catalogue and the pages
 * of two games. The tests follow a game from download to deletion, then spoil the stored files to
 * see what is refused, and finally replace the disk with a stubbed network and imitate requests
 * from a sandboxed page.
 */
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { testService } from '../../testService.ts'

function player(environment?: NodeJS.ProcessEnv) {
  const tested = testService(environment)
  const login = tested.logIn()
  const call = tested.browser(login)
  return {
    ...tested,
    login,
    call,
    file: (name: string) => join(tested.store.files, 'storage', 'games', name),
    download: (game_id: string) => call('/api/games/download', { game_id }),
    // Opens with the player's own login unless another is passed, which is how the tests try a
    // game as somebody else.
    open: (id: string, { headers } = login) => tested.ask(`/api/games/open/${id}`, { headers }),
  }
}

test('a downloaded game opens in a sandbox, for its owner only, until it is deleted', async () => {
  const { call, download, open, logIn } = player()
  expect(await download('lanterns')).toMatchObject({ success: true })
  expect((await call('/api/games/list')).games).toMatchObject([
    { id: 'lanterns', installed: true },
    { installed: false },
  ])
  const page = await open('lanterns')
  expect(page.headers.get('content-security-policy')).toMatch(/^sandbox allow-scripts; default-src 'none'/)
  expect(await page.text()).toContain('<title>熄灯</title>')
  expect((await open('lanterns', logIn())).status).toBe(404)
  await call('/api/games/delete', { game_id: 'lanterns' })
  expect((await open('lanterns')).status).toBe(404)
})

// The altered page keeps its length, since five digits replace five, so the digest alone can
// expose it. The longer one already exceeds the listed byte count.
test.each([
  ['altered', (page: string) => page.replace('20000', '99999')],
  ['longer', (page: string) => `${page}<script></script>`],
])('a page that is %s is not installed', async (_, change) => {
  const { download, open, file } = player()
  writeFileSync(file('stars.html'), change(readFileSync(file('stars.html'), 'utf8')))
  expect(await download('stars')).toMatchObject({ status: 502, error: '游戏文件校验失败，请稍后再试' })
  expect((await open('stars')).status).toBe(404)
})

test('an id that leads out of the folder is refused, even when the catalogue lists it', async () => {
  const { download, file } = player()
  // The changed id still leads to the existing stars.html, so the 404 comes from the check of the
  // id and not from an absent file.
  writeFileSync(
    file('catalogue.json'),
    readFileSync(file('catalogue.json'), 'utf8').replace('"stars"', '"../games/stars"'),
  )
  expect((await download('../games/stars')).status).toBe(404)
})

test('without the catalogue the downloaded games are still listed', async () => {
  const { call, download, file } = player()
  await download('stars')
  rmSync(file('catalogue.json'))
  // The name has to come from what was stored with the download, as the catalogue is gone.
  expect((await call('/api/games/list')).games).toMatchObject([{ name: '摘星星', installed: true }])
})

test('a configured storage is asked over the network', async () => {
  const { download, file } = player({ MEDIA_STORAGE_BASE: 'https://files.example' })
  onTestFinished(() => void vi.unstubAllGlobals())
  const asked: string[] = []
  // The stub answers with the local file named by the address's last segment, so the length and
  // digest checks still pass.
  vi.stubGlobal('fetch', async (address: string) => {
    asked.push(address)
    return new Response(readFileSync(file(address.split('/').at(-1) ?? '')))
  })
  expect(await download('stars')).toMatchObject({ success: true })
  expect(asked).toEqual([
    'https://files.example/games/catalogue.json',
    'https://files.example/games/stars.html',
  ])
})

// A sandboxed page without an origin sends "null" as its origin, and a plain text body is what a
// page can send without asking first. Each case carries a valid login, so the login isn't what
// stops it.
test.each([[{ origin: 'null', 'content-type': 'application/json' }], [{ 'content-type': 'text/plain' }]])(
  'a request as a sandboxed page could send it changes nothing: %o',
  async (sent) => {
    const { ask, login, download, open } = player()
    await download('stars')
    await ask('/api/games/delete', {
      method: 'POST',
      body: '{"game_id":"stars"}',
      headers: { ...login.headers, ...sent },
    })
    // The effect is checked and not the reply's status: the game must still be there.
    expect((await open('stars')).status).toBe(200)
  },
)
