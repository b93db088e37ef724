/*
 * Plays the claw machines through the HTTP routes on a seeded test service, with `Math.random`
 * fixed so that each target is known beforehand. The tests follow coins, targets, claims and
 * fragments across requests, so the order of the calls within a test matters.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { seedActivities } from '../../seeds/activities/activities.ts'
import { testService } from '../../testService.ts'

/** With chance 0 every target is the first prize, three fragments; with 0.6 it is the fifth, five credits. */
function player(chance: number, credits = 500) {
  const { service, browser, logIn } = testService()
  seedActivities(service)
  // The spy replaces a global, hence the restore when the test finishes. It is also returned, so
  // that a test can change the chance midway.
  const random = vi.spyOn(Math, 'random').mockReturnValue(chance)
  onTestFinished(() => random.mockRestore())
  const ask = browser(logIn(credits))
  const at = (tier: string) => (action: string, body?: object) =>
    ask(`/outside/cloud/api/activities/claw-${tier}/claw/${action}`, body)
  return {
    low: at('low'),
    mid: at('mid'),
    random,
    balance: async () => (await ask('/api/user/credits')).credits,
  }
}

test('a coin buys one play, and only its target is paid, once', async () => {
  const { low, balance, random } = player(0.6)
  expect(await low('play', {})).toMatchObject({ success: false, need_coins: true })
  // The first three break the schema's rule of whole numbers from 1 to 99. 51 passes it, but at 10
  // credits a coin costs 510, more than the 500 at hand.
  for (const coins of [0, 2.5, 100, 51])
    expect(await low('coin', { coins })).toMatchObject({ success: false })
  expect(await low('coin', { coins: 2 })).toMatchObject({ coins: 2 })
  // A dry run stores the target but starts no play, so the claim after it finds nothing
  // outstanding.
  expect(await low('play', { dry: true })).toMatchObject({ target_index: 4 })
  expect(await low('claim', { toy_index: 4 })).toMatchObject({ status: 409 })

  // A fresh draw would now give index 0. Getting 4 shows that the target from the dry run was
  // kept.
  random.mockReturnValue(0)
  expect(await low('play', {})).toMatchObject({ target_index: 4, coins: 1 })
  // A wrong toy uses up the play but leaves the target in place, so the next play is for index 4
  // again.
  expect(await low('claim', { toy_index: 3 })).toMatchObject({ won: false })
  expect(await low('claim', { toy_index: 4 })).toMatchObject({ status: 409 })
  await low('play', {})
  expect(await low('claim', { toy_index: 4 })).toMatchObject({ won: true, prize: { amount: 5 } })
  expect(await low('claim', { toy_index: 4 })).toMatchObject({ status: 409 })
  // 500 - 2 × 10 for the coins + 5 for the prize = 485.
  expect(await balance()).toBe(485)
  expect(await low('my-count')).toMatchObject({ my_play_count: 2, my_win_count: 1 })
})

test('the fifth play without fragments is for a fragment', async () => {
  const { low } = player(0.6)
  await low('coin', { coins: 5 })
  for (const left of [4, 3, 2, 1])
    expect(await low('play', {})).toMatchObject({ target_index: 4, guarantee_count: left })
  // Four plays without a fragment make one due, so the kept target 4 no longer qualifies and a new
  // one is drawn among the fragments alone.
  const { target_index } = await low('play', {})
  expect(await low('claim', { toy_index: target_index })).toMatchObject({ fragment_gain: 5 })
})

test('a higher machine opens by the fragments won, whatever the client says', async () => {
  const { low, mid } = player(0)
  await low('coin', { coins: 34 })
  // Each catch brings 3 fragments. The last refusal comes at 33 × 3 = 99, and the 34th catch makes
  // 102, which opens the machine.
  for (let play = 0; play < 34; play++) {
    expect(await mid('coin', { coins: 1, unlocked: true })).toMatchObject({ status: 403 })
    await low('play', {})
    await low('claim', { toy_index: 0 })
  }
  expect(await mid('coin', { coins: 1 })).toMatchObject({ coins: 1 })
})
