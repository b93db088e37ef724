/*
 * Checks how saves are grouped and ages worded, then mounts the study page against a faked
 * service. The page cases show which failed replies count as a broken shelf and which merely leave
 * it emptier.
 */
import { expect, test } from 'vitest'
import { fakeService, refused } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import { summaryOf } from '../records.ts'
import MyStudyPage from './MyStudyPage.vue'
import { groupSaves, relativeAge } from './studyShelf.ts'

test('saves of one kind and title make one book, the newest first', () => {
  const saves = [
    { id: 'old', title: '雨', kind: '续写', updated_at: 1, turn_count: 2 },
    { id: 'five', title: '雨', cast: ['a', 'b', 'c', 'd', 'e'], updated_at: 2 },
    { id: 'new', title: ' 雨 ', kind: 'FanFic', updated_at: 3, turn_count: 4, chapter: 2 },
    { id: 'bare' },
  ]
  // "续写" and "FanFic" both lead to fanfic and the spaces are trimmed, so two saves share a book
  // with 2 + 4 turns. Five cast members without a kind make an ensemble.
  expect(groupSaves(saves.map(summaryOf))).toMatchObject([
    { key: 'fanfic|雨', items: [{ id: 'new' }, { id: 'old' }], turns: 6, chapter: 2 },
    { key: 'ensemble|雨' },
    { key: 'original|未命名故事', chapter: 1 },
  ])
})

test.each([
  [30, '1 分钟前'],
  [3600, '1 小时前'],
  [29 * 86_400, '29 天前'],
  [61 * 86_400, '2 个月前'],
])('%i seconds ago reads %s', (age, text) => expect(relativeAge(1000, 1000 + age)).toBe(text))

const down = refused(404, {})
// Each row gives the text, the user's own list and the presets. Refused presets are tolerated,
// malformed ones are not.
test.each([
  ['再点一次灯', down, down],
  ['再点一次灯', { items: [] }, { items: 'broken' }],
  ['书房还是空的', { items: [] }, down],
  ['再点一次灯', down, { items: [{ id: 'ferry' }] }],
  ['我的藏书这一格还空着', { items: [] }, { items: [{ id: 'ferry' }] }],
])('the shelf shows "%s" (%#)', async (text, list, presets) => {
  fakeService({ 'GET /api/story/list': list, 'GET /api/story/presets': presets })
  const { screen, wait } = await mountScreen(MyStudyPage)
  await wait(10)
  expect(screen.text()).toContain(text)
})
