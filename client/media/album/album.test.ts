/*
 * Checks the day labels around midnight and, on a mounted album page, selecting by long press and
 * changing columns by pinch. The page tests write photos or a column count to device storage
 * before they mount the page, and the pinch test reads the result back from there.
 */
import { expect, test } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import AlbumPage from './AlbumPage.vue'
import { formatDayLabel } from './albumGroups.ts'

// The clock stands at 00:01 on 7 March 2026, so a photo only two minutes old is already
// yesterday's: calendar days count, not hours.
test.each([
  [new Date(2026, 2, 6, 23, 59).getTime(), '昨天'],
  [new Date(2026, 2, 8).getTime(), '3月8日'],
  [new Date(2025, 2, 7).getTime(), '2025年3月7日'],
  [0, '日期未知'],
])('a minute after midnight, %i reads %s', (time, label) => {
  expect(formatDayLabel(time, new Date(2026, 2, 7, 0, 1).getTime())).toBe(label)
})

function openAlbum() {
  // Two photos of one source and one of another: with the filter on, selecting all must give 2,
  // not 3.
  const photos = ['group', 'rerev', 'group'].map((sourceType, id) => ({
    id: `${id}`,
    imageUrl: `/${id}.png`,
    sourceType,
    timestamp: 9 - id,
  }))
  deviceStorage.setJson('rerev_album_v1', photos)
  return mountScreen(AlbumPage)
}

test('a long press selects, the tap that ends it does not deselect, and "all" keeps to the filter', async () => {
  const { screen, tap, wait } = await openAlbum()
  await tap('群聊')
  await screen.find('.cell').trigger('touchstart', { touches: [{}] })
  // Exactly the hold time; the click that follows falls into the span in which taps are ignored.
  await wait(450)
  await screen.find('.cell').trigger('click')
  expect(screen.text()).toContain('已选 1 张')
  await tap('全选')
  expect(screen.text()).toContain('已选 2 张')
})

test('one pinch changes one column, and never leaves two to four', async () => {
  // A stored 5 is out of range, so the album starts with 3 columns.
  deviceStorage.setText('rerev_album_cols', '5')
  const grid = (await openAlbum()).screen.find('.months')
  async function pinch(...distances: number[]) {
    // The first distance, 100, starts the touch, and the others are moves.
    for (const [step, clientX] of [100, ...distances].entries()) {
      const touches = [
        { clientX: 0, clientY: 0 },
        { clientX, clientY: 0 },
      ]
      await grid.trigger(step ? 'touchmove' : 'touchstart', { touches })
    }
    await grid.trigger('touchend', { touches: [] })
    return deviceStorage.text('rerev_album_cols')
  }
  // From 3 columns: halving the distance gives 4, and again stays at 4. Spreading to 200 and on to
  // 400 is one step, to 3, and 120 is too small a change to count.
  expect([await pinch(50), await pinch(50), await pinch(200, 400), await pinch(120)]).toEqual([
    '4',
    '4',
    '3',
    '3',
  ])
  expect([await pinch(200), await pinch(200)]).toEqual(['2', '2'])
})
