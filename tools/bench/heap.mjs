// What is left in memory by visits to the heaviest screens: whoever starts a timer or a listener ends it, too.

/** @typedef {import('./support/visit.mjs').Row} Row */
/** @typedef {import('./support/visit.mjs').OpenPage} OpenPage */

const VISITS = 10

/** @param {OpenPage} openPage @param {string} address @returns {Promise<Row[]>} */
export async function heapRows(openPage, address) {
  const page = await openPage(address)
  const session = await page.context().newCDPSession(page)
  const usedBytes = async () => {
    await session.send('HeapProfiler.collectGarbage')
    return (await session.send('Runtime.getHeapUsage')).usedSize
  }
  const [character] = await (await page.context().request.get('/api/skills')).json()
  const screens = [
    { name: 'a chat', path: `/chat/${encodeURIComponent(character.slug)}`, shown: 'textarea' },
    { name: 'a private chat', path: '/private-chat?aid=a1700000000001&noGreet=1', shown: 'textarea' },
    { name: 'the moments', path: '/moments', shown: 'article.post' },
    { name: 'the characters', path: '/characters', shown: '.role' },
  ]

  /** @type {Row[]} */
  const rows = []
  for (const { name, path, shown } of screens) {
    const visit = async () => {
      await page.goto(`/#${path}`)
      await page.locator(shown).first().waitFor()
      await page.goto('/#/')
      await page.locator(shown).first().waitFor({ state: 'detached' })
    }
    const visitOften = async () => {
      for (let count = 0; count < VISITS; count++) await visit()
      return usedBytes()
    }
    const before = await visitOften() // Modules, stores and compiled code are expected to stay
    const growth = ((await visitOften()) / before - 1) * 100
    rows.push({ name: `ten visits to ${name} leave behind`, value: growth, limit: 10, unit: '% heap' })
  }
  await page.context().close()
  return rows
}
