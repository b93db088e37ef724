/*
 * Triggers scroll events on the list and counts the history requests that carry `before`, to show
 * when paging goes on, rests and ends.
 */
import { expect, test } from 'vitest'
import { chatService, kept, openChat } from '../testService.ts'

const page = (length: number) => Array.from({ length }, (_, place) => kept('user', `${place}`))

test('older messages come page by page, a moment apart, until there are none', async () => {
  // Taken from the end: the full page of 40 comes first, then the 12 that end the paging.
  const pages = [page(12), page(40)]
  const latest = page(3)
  const service = chatService({ history: ({ query }) => (query.has('before') ? pages.pop() : latest) })
  const { screen, wait, bubbles } = await openChat()
  const scrollUp = async (later: number) => {
    await screen.find('.list').trigger('scroll')
    await wait(later)
  }
  const asked = () => service.sent('*/history').filter(({ query }) => query.has('before'))

  await scrollUp(100)
  // This scroll comes 100 ms after the first, inside the 700 ms of rest, and asks for nothing.
  await scrollUp(700)
  expect(asked().map(({ query }) => [query.get('before'), query.get('limit')])).toEqual([
    [latest[0]?.ts, '40'],
  ])
  expect(bubbles()).toHaveLength(43)
  await scrollUp(800)
  await scrollUp(800)
  // The page of 12 was short of 40, so the fourth scroll asks for nothing.
  expect(asked()).toHaveLength(2)
  expect(bubbles()).toHaveLength(55)
})

test.each<[string, (latest: unknown[]) => unknown, number]>([
  ['only known messages end the paging', (latest) => latest, 1],
  ['a page that failed is asked for again', () => new Response('{"error":"x"}', { status: 500 }), 2],
])('%s', async (_, older, asked) => {
  const latest = page(40)
  const service = chatService({ history: ({ query }) => (query.has('before') ? older(latest) : latest) })
  const { screen, wait, bubbles } = await openChat()
  for (let time = 0; time < 3; time++) {
    await screen.find('.list').trigger('scroll')
    await wait(800)
  }
  expect(service.requests.filter(({ query }) => query.has('before'))).toHaveLength(asked)
  expect(bubbles()).toHaveLength(40)
})
