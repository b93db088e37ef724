/*
 * Checks search, category ranking and the random pick against the fixed games plus two downloads,
 * one of which reuses the id of a built-in game.
 */
import { expect, test } from 'vitest'
import { listOf } from '../../../contract/fields.ts'
import { gameEntryOf } from '../../../contract/play/games.ts'
import { downloadItems, drawAiGame, ranking, search } from './catalogue.ts'

/**
 * `downloadItems` drops this `snake` because the id is taken, so the search for its name below
 * finds nothing.
 */
const downloads = downloadItems(
  listOf(
    [
      { id: 'snake', name: '假蛇' },
      { id: 'stars', name: '摘星星', cat: '街机' },
    ],
    gameEntryOf,
  ),
)
const ids = (items: { id: string }[]) => items.map(({ id }) => id)

// The third text runs from the end of the default description into the category, which search
// joins without a gap.
test.each([
  [' aI ', ['turtle', 'twenty', 'story', 'adventure', 'lifesim']],
  ['21', ['blackjack']],
  ['离线可玩街机', ['stars']],
  ['假蛇', []],
])('a search for "%s" finds %j', (text, found) => {
  expect(ids(search(downloads, text))).toEqual(found)
})

test('downloads rank behind the fixed games of their category', () => {
  expect(ids(ranking(downloads, '街机'))).toEqual(['snake', 'stars'])
})

test('the random pick leaves out the last one', () => {
  expect([0, 0.25, 0.5, 0.75].map((drawn) => drawAiGame('story', () => drawn))).toEqual([
    'turtle',
    'twenty',
    'adventure',
    'lifesim',
  ])
})
