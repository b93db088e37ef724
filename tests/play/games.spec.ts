/*
 * Plays the small games in a real browser, both inside the client and as pages of their own. Most
 * steps seed localStorage with a nearly finished state, make the last few moves and then read the
 * screen or the stored record, so they lean on the exact key names and shapes the games save. The
 * other tests cover the isolation of a downloaded game, touches that come in quick succession, and
 * the drawing page under resize and full storage.
 */
import type { Page } from '@playwright/test'
import { errorsOf, expect, test } from '../support/support.ts'

const stored = (page: Page, key: string) =>
  page.evaluate((name) => JSON.parse(localStorage.getItem(name) ?? 'null'), key)

/** Opens a game page by itself, with `records` in the storage. */
async function openGame(page: Page, id: string, records: Record<string, unknown> = {}) {
  // The first visit is needed because localStorage belongs to an origin; the reload then starts
  // the game with the records in place. Anything patched into the page before this call is lost.
  await page.goto(`/games/${id}.html`)
  await page.evaluate((all) => {
    for (const [key, record] of Object.entries(all)) localStorage.setItem(key, JSON.stringify(record))
  }, records)
  await page.reload()
}

test('a downloaded game runs, reaches neither storage nor the service, and can be deleted', async ({
  page,
  newUser,
}) => {
  await newUser(page)
  await page.goto('/#/gamecenter')
  await page.getByRole('button', { name: '⬇ 下载' }).first().click()
  await page.locator('.game-row', { hasText: '熄灯' }).getByRole('button', { name: '打开' }).click()
  await expect(page.locator('iframe')).toHaveAttribute('sandbox', 'allow-scripts')
  await page.frameLocator('iframe').getByLabel('第 1 盏').click()
  await expect(page.frameLocator('iframe').getByRole('status')).toContainText('1 步')

  /** What a hostile game would try. Answers the attempts that worked. */
  async function breakOut() {
    const attempts: Record<string, () => unknown> = {
      storage: () => localStorage.length,
      cookies: () => document.cookie,
      database: () => indexedDB.open('rerev_tts_cache'),
      parent: () => parent.localStorage.length,
      read: () => fetch('/api/games/list'),
      write: () =>
        fetch('/api/games/delete', {
          method: 'POST',
          mode: 'no-cors',
          credentials: 'include',
          body: '{"game_id":"lanterns"}',
        }),
    }
    // The async wrapper turns an attempt that throws at once into a rejection, so one blocked
    // access doesn't end the whole run. The no-cors write counts as worked as soon as any response
    // arrives, even one that can't be read.
    const outcomes = await Promise.allSettled(Object.values(attempts).map(async (attempt) => attempt()))
    return Object.keys(attempts).filter((_, index) => outcomes[index]?.status === 'fulfilled')
  }
  expect(await page.frameLocator('iframe').locator('body').evaluate(breakOut)).toEqual([])
  // Opened as a page of its own, the game has no iframe whose sandbox attribute could hold it
  // back, so the same attempts have to fail here without that.
  const unframed = await page.context().newPage()
  await unframed.goto('/api/games/open/lanterns')
  expect(await unframed.evaluate(breakOut)).toEqual([])
  await unframed.close()

  await page.getByRole('button', { name: '返回' }).click()
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.getByText('已删除「熄灯」')).toBeVisible()
  await page.goto('/#/game/lanterns')
  await expect(page.getByText('游戏未下载，请先到游戏中心下载')).toBeVisible()
})

test('each game is played to its end', async ({ page }) => {
  test.slow()
  const errors = errorsOf(page)
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).tap()
  const end = page.locator('#end')

  await test.step('2048', async () => {
    // The only free cell is at the top left. A move to the left makes the first row 8, 16, 32 and
    // a new tile, which lies beside 32 and above 128. No equal neighbours remain, so a new 2 or 4
    // ends the game at once, and undo must bring back this very grid and score.
    const grid = [
      [0, 8, 16, 32],
      [16, 32, 64, 128],
      [8, 16, 32, 64],
      [16, 32, 64, 128],
    ]
    await openGame(page, 'g2048', { rerev_2048_state: { grid, score: 40 } })
    await page.keyboard.press('a')
    await expect(end).toContainText('这局结束')
    await expect(end).toBeVisible()
    await tap('撤销')
    await expect(end).toBeHidden()
    expect(await stored(page, 'rerev_2048_state')).toEqual({ grid, score: 40 })
  })

  await test.step('puzzle', async () => {
    await openGame(page, 'puzzle', {
      rerev_puzzle_state: { n: 3, board: [1, 2, 3, 4, 5, 6, 0, 7, 8], moves: 9, elapsed: 70 },
    })
    // The gap lies at the bottom left. Piece 1 doesn't touch it, so that tap mustn't count; 7 and
    // 8 then slide into place, which makes 9 + 2 = 11 moves. The time goes on from the 70 already
    // elapsed.
    for (const piece of [1, 7, 8]) await page.locator(`[data-piece="${piece}"]`).tap()
    await expect(end).toBeVisible()
    const { moves, time } = (await stored(page, 'rerev_puzzle_best'))[3]
    expect([moves, time >= 70]).toEqual([11, true])
  })

  await test.step('puzzle of a picture that is gone', async () => {
    await openGame(page, 'puzzle', {
      rerev_puzzle_state: { n: 3, img: '/gone.png', board: [1, 2, 3, 4, 5, 6, 0, 7, 8], moves: 9 },
    })
    await expect(page.locator('#board')).toHaveClass(/numbered/)
  })

  await test.step('memory cards', async () => {
    // The record is valid JSON but no game state; the page still has to start and deal a new deck.
    await openGame(page, 'flip', { rerev_flip_state: 'damaged' })
    await tap('4×4')
    const { deck }: { deck: string[] } = await stored(page, 'rerev_flip_state')
    // Before pair number `pairs`, counted from 0, twice as many cards must be matched. Waiting for
    // that keeps the next taps from coming before the last pair is settled.
    for (const [pairs, glyph] of [...new Set(deck)].entries()) {
      await expect(page.locator('.matched')).toHaveCount(2 * pairs)
      for (const card of [deck.indexOf(glyph), deck.lastIndexOf(glyph)])
        await page.locator('.card').nth(card).tap()
    }
    await expect(end).toContainText('新纪录！')
  })

  await test.step('blackjack', async () => {
    await page.goto('/games/blackjack.html')
    await tap('知道了，开始玩')
    await tap('开始')
    await page.locator('#stand').dispatchEvent('click') // Disabled after a natural 21, which stands by itself
    await expect(page.locator('#record')).toHaveText(/1/)
    expect(await stored(page, 'rerev_bj_chips')).toMatchObject({ r: 1 })
  })

  await test.step('snake', async () => {
    await openGame(page, 'snake')
    // The food lies in the row before the snake, which goes on to the wall
    await page.evaluate(() => {
      const { clientWidth, clientHeight } = document.getElementById('stage') as HTMLElement
      const cell = Math.max(13, Math.floor(clientWidth / 16))
      const [columns, rows] = [Math.floor(clientWidth / cell), Math.floor(clientHeight / cell)]
      const food = Math.floor(rows / 2) * columns + columns - 2
      // Makes a random pick among the free cells land on the food's place. With 16 columns and 20
      // rows the food is cell 10 × 16 + 14 = 174, and 171.5 / 317 picks free cell 171, which is
      // cell 174 once the snake's three are counted. The half keeps rounding from slipping to the
      // cell before.
      Math.random = () => (food - 3 + 0.5) / (columns * rows - 3) // The snake's three cells come before it
      // Bound before the prototype is patched, else the replacement would call itself without end.
      // Each write of the best score notes the page's state at that moment, and a later write
      // replaces the note.
      const store = localStorage.setItem.bind(localStorage)
      Storage.prototype.setItem = (key, value) => {
        if (key === 'rerev_snake_best') document.body.dataset.storedDuring = document.body.dataset.state
        store(key, value)
      }
    })
    await page.keyboard.press('Space')
    await expect(end).toBeVisible({ timeout: 20_000 })
    // Who leaves before the end keeps the record, too
    expect(await page.evaluate(() => document.body.dataset.storedDuring)).toBe('run')
  })
  expect(errors).toEqual([])
})

test('a tap that follows a swipe at once reaches its button', async ({ page }) => {
  // Raw touch events go through the browser's debugging protocol, which lets the next touch start
  // right after a swipe of 8 × 15 = 120 pixels ends.
  const touches = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    touches.send('Input.dispatchTouchEvent', { type, touchPoints })
  for (const [id, area, button] of [
    ['g2048', '#board', '新一局'],
    ['paint', 'canvas', '清空'],
    ['puzzle', '#pieces', '新一局'],
  ] as const) {
    await openGame(page, id)
    const target = page.getByRole('button', { name: button })
    await target.evaluate((element) =>
      element.addEventListener('click', () => element.classList.add('tapped')),
    )
    const [from, to] = await Promise.all([page.locator(area).boundingBox(), target.boundingBox()])
    if (!from || !to) throw new Error('The page is not laid out')
    for (let swipe = 0; swipe < 6; swipe++) {
      // Cleared before each round, so that the click of an earlier round can't pass for this one.
      await target.evaluate((element) => element.classList.remove('tapped'))
      await touch('touchStart', { x: from.x + 60, y: from.y + 60 })
      for (let step = 1; step <= 8; step++)
        await touch('touchMove', { x: from.x + 60 + 15 * step, y: from.y + 60 })
      await touch('touchEnd')
      await touch('touchStart', { x: to.x + to.width / 2, y: to.y + to.height / 2 })
      await touch('touchEnd')
      await expect(target, id).toHaveClass(/tapped/)
    }
  }
})

test('a doodle survives a resize and undo, and is not saved into the last free storage', async ({ page }) => {
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).tap()
  const paper = page.locator('canvas')
  const redAtCentre = () =>
    paper.evaluate(
      (canvas: HTMLCanvasElement) =>
        canvas.getContext('2d')?.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data[0],
    )
  await openGame(page, 'paint')
  await tap('粗')
  await paper.tap()
  // The tap left a dot at the centre of the paper. Clearing before the resize means that undo must
  // bring the dot back onto a canvas of another size.
  await tap('清空')
  await page.setViewportSize({ width: 390, height: 500 })
  await expect(paper).toHaveCSS('width', '208px')
  await tap('撤销')
  expect(await redAtCentre()).toBe(0x2b)

  await tap('保存')
  await expect(page.getByRole('status')).toHaveText('已存进记忆库')
  // The filler takes up nearly all of the storage. The second save must then be refused with a
  // message and leave the list with its one picture.
  await page.evaluate(() => localStorage.setItem('chats', 'x'.repeat(4_900_000)))
  await tap('保存')
  await expect(page.getByRole('status')).toHaveText('保存失败：存储空间不足？')
  expect(await stored(page, 'rerev_memory_arts')).toHaveLength(1)
})
