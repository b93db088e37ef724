/*
 * Checks the choice of a scene from a world's fields, and the player's order of attempts, with the
 * media element's methods replaced so that no sound is needed.
 */
import { expect, test, vi } from 'vitest'
import { currentAmbientTrack, playAmbient } from './ambientPlayer.ts'
import { pickAmbientScene } from './ambientScenes.ts'

// The rows follow the order of precedence. '轻松又悬疑' matches both happy and suspense, and suspense
// wins because its row stands earlier.
test.each([
  [{ ambient_scene: ' horror ', tone: '温柔' }, 'horror'],
  [{ ambient_scene: 'dusk', tone: '轻松又悬疑' }, 'suspense'],
  [{ tone: '无', preset_id: 'lighthouse' }, 'vast'],
  [{ detail: '太空' }, 'epic'],
  [{}, 'default'],
])('%j sounds %s', (world, scene) => {
  expect(pickAmbientScene(world).scene).toBe(scene)
})

test('a start skips tracks heard lately and tracks that fail, and only the newest start counts', async () => {
  localStorage.setItem('st_amb_hist_v1', JSON.stringify({ horror: ['101', '102'] }))
  vi.spyOn(HTMLMediaElement.prototype, 'load').mockImplementation(() => {})
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockImplementation(() => {})
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function play(
    this: HTMLMediaElement,
  ) {
    if (this.src.includes('/103/')) throw new Error('no such file')
  })
  // Both calls start before either settles, so calm is already outdated when its play request
  // succeeds.
  expect(await Promise.all([playAmbient('calm', ''), playAmbient('horror', '')])).toEqual([false, true])
  expect(currentAmbientTrack()?.id).toBe('104')
  expect(JSON.parse(localStorage.getItem('st_amb_hist_v1') ?? '')).toEqual({ horror: ['104', '101'] })
})
