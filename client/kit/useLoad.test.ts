/*
 * Runs overlapping, failing and abandoned loads through a mounted composable. An empty text makes
 * `read` throw, and the delays decide the order in which the answers arrive.
 */
import { expect, test } from 'vitest'
import { mountComposable } from '../testing/mountScreen.ts'
import { sleep } from './time.ts'
import { useLoad } from './useLoad.ts'

async function read(text: string, ms: number) {
  await sleep(ms)
  if (!text) throw new Error('no text')
  return text
}

test('only the latest load counts, and a failed one leaves the data', async () => {
  const { state, wait, screen } = await mountComposable(() => useLoad(read, ''))
  const { data, isLoading, failure, load } = state
  // The failure comes at 50 ms and the slow answer at 300, after the latest one at 200. Both are
  // stale by then and must change neither the data nor the states.
  void Promise.all([load('slow', 300), load('', 50), load('latest', 200)])
  await wait(100)
  expect([isLoading.value, failure.value]).toEqual([true, undefined])
  await wait(300)
  expect([data.value, isLoading.value]).toEqual(['latest', false])

  void load('', 10)
  await wait(20)
  expect([data.value, failure.value]).toEqual(['latest', new Error('no text')])

  void load('too late', 10)
  // Unmounting comes before the answer, which must then be dropped.
  screen.unmount()
  await wait(20)
  expect(data.value).toBe('latest')
})
