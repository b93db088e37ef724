/*
 * Checks how gaps in a sent prize are filled for each place that shows it, and how the odds lists
 * then round and group the results.
 */
import { expect, test } from 'vitest'
import { oddsByPrize, oddsGroups } from './odds.ts'
import { normalizePrize, type PrizeVariant, prizesOf } from './prizes.ts'

// Only the fields named in the last column are compared. The same badge is rare in the panel but
// epic on the spin page, whose word lists differ. "150 积分" stays common because the pattern for 50
// is tied to the start of the name. A guarantee lifts a common prize to rare on the wheels, but
// not in the claw machine.
test.each<[PrizeVariant, object, object]>([
  ['lottery', { name: '徽章·点幸运' }, { rarity: 'rare', icon: '🏅', quote: '还不错呢，这个挺适合你的！' }],
  ['spinPage', { name: '徽章·点幸运' }, { rarity: 'epic', icon: undefined }],
  ['lottery', { name: '50 积分' }, { rarity: 'common', icon: '💰', quote: '' }],
  ['spinPage', { name: ' 50积分' }, { rarity: 'rare' }],
  ['spinPage', { name: '150 积分' }, { rarity: 'common' }],
  ['lottery', { name: '小熊', guarantee: true }, { rarity: 'rare', icon: '🎁' }],
  [
    'claw',
    { name: '小熊', guarantee: true, hours: 2 },
    { rarity: 'common', icon: '🧸', hours: 2, type: 'none' },
  ],
  [
    'claw',
    { name: '限定语音' },
    { rarity: 'epic', icon: '🎁', quote: '哇……这个我第一次见，你的准头也太好了吧。' },
  ],
  ['grid', { name: '限定语音', rarity: 'common' }, { rarity: 'common', icon: '🎵', probability: 0 }],
])('%s reads %o', (variant, sent, expected) => {
  expect(normalizePrize(sent, variant)).toMatchObject(expected)
})

test('odds are summed by group on the spin page, and never made up in the panel', () => {
  const sent = [
    { name: '玩偶', probability: 0 },
    { name: '10 积分', probability: 0.1 },
    { name: '20 积分', probability: 0.025 },
    { name: '神秘礼' },
  ]
  // 0.025 is 2.5%, which rounds up to 3%; the prize sent without odds keeps an empty share.
  expect(oddsByPrize(prizesOf(sent, 'lottery')).map(({ share }) => share)).toEqual(['0%', '10%', '3%', ''])
  // The group adds 0.1 and 0.025 and keeps one decimal. Here missing odds count as 0.
  expect(oddsGroups(prizesOf(sent, 'spinPage')).map(({ label, share }) => `${label} ${share}`)).toEqual([
    '20 积分 · 10 积分 12.5%',
    '玩偶 0%',
    '神秘礼 0%',
  ])
})
