/*
 * Checks which rows a message window draws as its list changes and its reader scrolls. The first
 * table changes a reactive list in place and compares the ids at both ends of the drawn rows. The
 * other two use a plain object as the scroller, so the test itself decides the layout that the
 * window reads.
 */
import { expect, test } from 'vitest'
import { reactive } from 'vue'
import { mountComposable } from '../../../testing/mountScreen.ts'
import { useMessageWindow } from './useMessageWindow.ts'

type List = { id: number }[]
const made = (from: number, length: number): List =>
  Array.from({ length }, (_, place) => ({ id: from + place }))

test.each<[string, { readsAt?: number; change: (list: List) => unknown }, number[]]>([
  ['a long list opens at its end', { change: () => {} }, [9980, 9999]],
  ['a reader at the end goes along', { change: (list) => list.push(...made(10_000, 500)) }, [10_380, 10_499]],
  ['a reader far up stays', { readsAt: 500, change: (list) => list.push(...made(10_000, 5)) }, [460, 539]],
  ['a deletion above moves nothing', { readsAt: 500, change: (list) => list.splice(0, 100) }, [460, 539]],
  [
    'an older page is drawn at once',
    { readsAt: 0, change: (list) => list.unshift(...made(-40, 40)) },
    [-40, 39],
  ],
  [
    'another history opens at its end',
    { readsAt: 500, change: (list) => list.splice(0, Infinity, ...made(20_000, 50)) },
    [20_030, 20_049],
  ],
  ['a recall of most drawn rows draws others', { change: (list) => list.splice(9981) }, [9961, 9980]],
])('%s', async (_, { readsAt, change }, ends) => {
  const list = reactive(made(0, 10_000))
  const { state: view, wait } = await mountComposable(() => useMessageWindow(() => list))
  // Draws 40 rows on each side where the list has them, and stops following the end.
  if (readsAt !== undefined) await view.scrollToIndex(readsAt)
  change(list)
  await wait()
  // Ids are compared, not places: once 100 rows above are deleted, ids 460 to 539 stand at 360 to
  // 439.
  expect([view.rows.value[0]?.item.id, view.rows.value.at(-1)?.item.id]).toEqual(ends)
})

test.each([
  ['that do not fill the view bring older ones', 800, 60],
  ['that overflow it are enough', 1200, 20],
])('first rows %s', async (_, scrollHeight, drawn) => {
  const list = made(0, 10_000)
  const { state: view } = await mountComposable(() => useMessageWindow(() => list))
  view.scroller.value = { clientHeight: 800, scrollHeight } as HTMLElement
  view.fillView()
  expect(view.rows.value).toHaveLength(drawn)
})

test.each([
  ['a picture that grows under a reader at the end leaves them there', { scrollHeight: 2200 }, true],
  ['a reader who scrolls up has left the end', { scrollTop: 1000 }, false],
])('%s', async (_, change, isAtEnd) => {
  const list = made(0, 10_000)
  const { state: view } = await mountComposable(() => useMessageWindow(() => list))
  const element = { clientHeight: 800, scrollHeight: 2000, scrollTop: 1200 } as HTMLElement
  view.scroller.value = element
  view.followReader()
  Object.assign(element, change)
  // Both changes leave 200 px below the view, more than the 80 that count as near. With scrollTop
  // still at 1200 the reader has stayed; 1000 is less than the 1200 seen before, so they have
  // left.
  view.followReader()
  expect(view.isNearEnd.value).toBe(isAtEnd)
  // Away from the end, older rows are drawn ahead below 1.5 view heights, and 1000 is less than
  // 1200.
  expect(view.rows.value.length === 20).toBe(isAtEnd)
})
