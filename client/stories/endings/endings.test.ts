/*
 * Opens a finished book on a mounted page against a fake service, then checks the requests sent,
 * the toasts and the shared state. Loading the book already runs the silent keeping of its
 * memento, so openFinishedBook waits a moment for that to settle before handing over the page. The
 * last test needs no page and calls the line breaker with a fake pen.
 */
import { expect, test } from 'vitest'
import { fakeService, offline } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { wrapLines } from '../book/painting.ts'
import { provideStoryPage } from '../page/useStoryPage.ts'

/**
 * Has the same story and chapter as the chronicle entry below, so a shelf holding it counts as
 * already having this book's memento.
 */
const memento = { name: '船票', story: '渡船', ch: 5, excerpt: '', era: '', place: '' }

async function openFinishedBook(mementos: object[]) {
  const chronicle = [{ ch: 5, title: '长'.repeat(13), text: '字'.repeat(90) }]
  const service = fakeService({
    'GET /api/story/:id': {
      story: { id: 'a', title: '渡船', feedback: 'down', chronicle, state: { finished: true } },
    },
    'GET /api/story/collection': { stats: {}, mementos },
    'POST /api/story/collection/memento': { mementos: [memento] },
    'DELETE /api/story/collection/memento': {},
    'POST /api/story/:id/feedback': offline,
  })
  const mounted = await mountComposable(provideStoryPage)
  await mounted.state.loadStory('a')
  await mounted.wait(10)
  return { ...mounted, service, page: mounted.state }
}

// First row: an empty shelf gets one memento, with 13 title characters cut to 12 and 90 of text
// cut to 80. Second row: the stored chapter is the text '5', which must still match the number 5,
// so nothing is sent.
test.each([
  [[], [{ ...memento, name: '长'.repeat(12), excerpt: '字'.repeat(80), unless_removed: true }]],
  [[{ ...memento, ch: '5' }], []],
])('a finished book leaves its memento only once (%#)', async (shelved, sent) => {
  const { service } = await openFinishedBook(shelved)
  expect(service.bodies('POST */memento')).toEqual(sent)
})

test('removing takes two quick taps, and a reply without the list empties nothing', async () => {
  const { page, service, wait, toasts } = await openFinishedBook([memento])
  await page.endings.unshelveMemento(0, memento)
  // As long as a tap stays armed, so the next tap arms again instead of removing.
  await wait(2600)
  await page.endings.unshelveMemento(0, memento)
  expect(service.bodies('DELETE */memento')).toEqual([])
  await page.endings.unshelveMemento(0, memento)
  await wait(10)
  expect(service.bodies('DELETE */memento')).toEqual([{ story: '渡船', ch: 5 }])
  expect(page.state.collection.mementos).toEqual([memento])
  expect(JSON.stringify(toasts())).toContain('下架没成功')
})

test('a vote lights up at once and is taken back when it fails', async () => {
  const { page, wait } = await openFinishedBook([memento])
  // Not awaited, so the vote can be seen before the offline reply takes it back.
  void page.endings.voteBook('up')
  expect(page.state.story?.feedback).toBe('up')
  await wait(10)
  expect(page.state.story?.feedback).toBe('down')
})

test('the share card breaks lines by width and at newlines, never within a character', () => {
  // Width here is the UTF-16 length, so the moon counts as 2: 'ab🌙' would be 4, over the limit of
  // 3, while '🌙c' just fits.
  const pen = { measureText: (line: string) => ({ width: line.length }) as TextMetrics }
  expect(wrapLines(pen, 'ab🌙c\n\nd', 3)).toEqual(['ab', '🌙c', '', 'd'])
})
