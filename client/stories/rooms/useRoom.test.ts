import { expect, test } from 'vitest'
import { dataLines, fakeService, refused } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { provideStoryPage } from '../page/useStoryPage.ts'

/** A room in which the player is inside 阿婆, with a thought waiting for 小满. */
async function enterRoom(stream: () => unknown) {
  const service = fakeService({
    'GET /api/story/:id': ({ params }) => ({
      story: {
        id: params.id,
        turns: [],
        state: {},
        god: { budget: 6, attach: params.id === 'a' ? '阿婆' : '' },
      },
    }),
    'POST /api/story/:id/stream': stream,
  })
  const mounted = await mountComposable(provideStoryPage)
  const page = mounted.state
  await page.loadStory('a')
  page.room.startPlant('小满')
  page.room.pending.sideText = ' 去开门 '
  page.room.queueSideCard()
  function borrow(...lines: string[]) {
    for (const line of lines) {
      page.state.input = line
      page.room.queueBorrowedLine()
    }
  }
  return { ...mounted, service, page, room: page.room, borrow }
}
const plant = { name: '小满', text: '去开门' }

test('three lines at most go out with the cards, and the body then pushes the player out', async () => {
  const { page, room, borrow, service, toasts } = await enterRoom(() =>
    dataLines([{ type: 'god', god: { budget: 2 }, detached: true }]),
  )
  borrow('一', '二\n半', '三', '四')
  await room.continueWatching()
  expect(service.bodies('POST */stream')).toMatchObject([
    { message: '一\n二 半\n三', count: 3, whisper: null, plant },
  ])
  expect(JSON.stringify(toasts())).toContain('三句说完了')
  expect(page.state).toMatchObject({ possessed: '', input: '四' })
  expect(window.__godLog?.slice(-2)).toMatchObject([
    { ev: 'side', count: 3, plant: '小满', budget: 6 },
    { ev: 'god', detached: true, budget: 2 },
  ])
})

test('a refused turn gives lines and cards back, and another room starts without them', async () => {
  const { page, room, borrow } = await enterRoom(() => refused(403, { error: '积分不足' }))
  borrow('一')
  await room.continueWatching()
  expect(room.pending).toMatchObject({ lines: ['一'], plant })
  expect(page.state.story?.turns).toEqual([])
  await page.loadStory('b')
  expect(room.pending).toMatchObject({ lines: [], plant: null })
})
