// JavaScript that a page sends before the user can use it.
import { gzipSync } from 'node:zlib'

/** @typedef {import('./visit.mjs').Row} Row */
/** @typedef {Awaited<ReturnType<typeof import('./visit.mjs').startBrowser>>['openPage']} OpenPage */

/** @param {import('@playwright/test').Page} page */
function countScripts(page) {
  /** @type {Promise<number>[]} */
  const sizes = []
  page.on('response', (response) => {
    if (response.request().resourceType() !== 'script' || !response.ok()) return
    sizes.push(response.body().then((body) => gzipSync(body).length))
  })
  return async () => {
    await page.waitForLoadState('networkidle')
    return (await Promise.all(sizes.splice(0))).reduce((sum, size) => sum + size, 0) / 1000
  }
}

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
export async function sizeRows(openPage, address) {
  const login = await openPage(address, { isLoggedIn: false })
  const loginSize = countScripts(login)
  await login.goto('/')
  const row = { name: 'login page, JavaScript', value: await loginSize(), limit: 70, unit: 'kB gz' }
  await login.context().close()

  const home = await openPage(address)
  const homeSize = countScripts(home)
  await home.goto('/')
  const homeRow = { name: 'home, JavaScript', value: await homeSize(), limit: 120, unit: 'kB gz' }
  const [character] = await (await home.context().request.get('/api/skills')).json()
  await home.goto(`/#/chat/${encodeURIComponent(character.slug)}`)
  await home.locator('textarea').waitFor()
  const chatRow = { name: 'opening a chat adds', value: await homeSize(), limit: 60, unit: 'kB gz' }
  await home.context().close()
  return [row, homeRow, chatRow]
}
