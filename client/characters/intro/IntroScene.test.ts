/*
 * Plays the intro scene with a fake `Audio` whose clips end, fail or never finish, and checks what
 * the scene reports and where it leads. `openScene` replaces `Audio`, mounts the scene and returns
 * the created clips and the report bodies. The tests cover a full run, lines timed without a
 * working clip, skipping and leaving early.
 */
import { expect, test, vi } from 'vitest'
import { fakeService, offline } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import IntroScene from './IntroScene.vue'
import { lineTable } from './introScript.ts'

/** Every clip sends `event` at once; without one it plays on for ever. */
async function openScene(
  event?: 'ended' | 'error',
  report: Parameters<typeof fakeService>[0] = { 'POST */intro': {} },
) {
  const clips: { address: string; isPlaying: boolean }[] = []
  class Clip extends EventTarget {
    address: string
    isPlaying = false
    constructor(address: string) {
      super()
      this.address = address
      clips.push(this)
    }
    async play() {
      this.isPlaying = true
      // Sent from a timer, so that `play` has returned before the event arrives.
      if (event) setTimeout(() => this.dispatchEvent(new Event(event)))
    }
    pause() {
      this.isPlaying = false
    }
  }
  // Has to be in place before the mount, so that the scene can't create a real clip.
  vi.stubGlobal('Audio', Clip)
  const service = fakeService(report)
  const mounted = await mountScreen(IntroScene)
  return { ...mounted, clips, reports: () => service.bodies('POST /api/chat/zoririduv/intro') }
}

test('a full run reports the sum of its picks, each counted once, and opens the chat', async () => {
  const { screen, router, tap, wait, clips, reports } = await openScene('ended')
  await tap('轻触继续')
  for (const place of [1, 0, 0]) {
    await wait(9000)
    const choice = screen.findAll('.choice')[place]
    // The same choice is clicked twice at once, and the second click must not add to the score or
    // start another line.
    await Promise.all([choice?.trigger('click'), choice?.trigger('click')])
  }
  await wait(5000)
  expect(screen.find('.is-mine').exists()).toBe(false) // The last pick was the silent one
  await tap('轻触继续')
  await wait(600)
  expect(clips.map(({ address }) => /(\d+)\.mp3$/.exec(address)?.[1]).join(' ')).toBe(
    '11 13 15 16 19 20 21 22 23 24 25',
  )
  expect(reports()).toEqual([{ score: 6, skipped: false }])
  expect(router.currentRoute.value.path).toBe('/chat/zoririduv')
})

test.each([
  ['error', (lineTable[11] ?? '').length * 300],
  [undefined, 6000],
] as const)('a line whose clip sends %s ends after %i ms', async (event, ms) => {
  const { screen, tap, wait } = await openScene(event)
  await tap('轻触继续')
  await wait(400 + ms - 100)
  expect(screen.findAll('.choice')).toHaveLength(0)
  await wait(200)
  expect(screen.findAll('.choice')).toHaveLength(3)
})

// The second tap must not send a second report, and the failing request must not keep the user
// from the chat.
test('skipping reports once and opens the chat although the report fails', async () => {
  const { router, tap, wait, reports } = await openScene('ended', { 'POST */intro': offline })
  await tap('跳过')
  await tap('跳过')
  await wait(200)
  expect(reports()).toEqual([{ score: 0, skipped: true }])
  expect(router.currentRoute.value.path).toBe('/chat/zoririduv')
})

test('leaving in the middle of a line silences the scene and reports nothing', async () => {
  const { screen, tap, wait, clips, reports } = await openScene()
  await tap('轻触继续')
  await wait(1000)
  screen.unmount()
  // Long enough for the 6000 ms limit of a silent clip to pass, so a timer left running would
  // start a second clip and show up in the list.
  await wait(20_000)
  expect([clips.map(({ isPlaying }) => isPlaying), reports()]).toEqual([[false], []])
})
