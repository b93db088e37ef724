/*
 * Checks the tiles that appTile builds, with their badges, and the drawings and animations behind
 * them. The last two tests run over the real lists, so an added app or icon is covered without a
 * new case.
 */
import { expect, test } from 'vitest'
import { launcherIconNames } from './drawIconAnimations.ts'
import { iconAnimationData } from './iconAnimations.ts'
import { appShapes } from './iconShapes.ts'
import { appTile, launcherApps } from './launcherApps.ts'

const fillAlbum = (count: number) => {
  const pictures = Array.from({ length: count }, (_, id) => ({ id: String(id), imageUrl: `/${id}.png` }))
  // The badge is counted when appTile runs, so the album must be filled before.
  localStorage.setItem('rerev_album_v1', JSON.stringify(pictures))
}

test.each([
  [0, ''],
  [7, '7'],
  [120, '99+'],
])('an album of %s pictures has the badge "%s"', (count, badge) => {
  fillAlbum(count)
  expect(appTile({ appKey: 'album' })).toMatchObject({ label: '相册', route: '/album', badge })
})

test('a downloaded game brings its own tile, and a tile that leads nowhere is none', () => {
  const game = { appKey: 'game:7', route: '/game/7', label: '飞船', icon: '🚀' }
  expect(appTile(game)).toMatchObject({ key: 'game:7', label: '飞船', icon: '🚀', badge: '' })
  // A name that plain objects inherit must not pass for an app.
  expect(appTile({ appKey: 'constructor' })).toBeUndefined()
})

test('every app is drawn', () => {
  expect(launcherApps.filter(({ key }) => appShapes(key).length === 0)).toEqual([])
})

test.each(Object.values(launcherIconNames))('%s has come to rest at its last frame', (name) => {
  const animation = iconAnimationData(name)
  const moments = [...JSON.stringify(animation).matchAll(/"t":([\d.]+)/g)].map(([, at]) => Number(at))
  // The latest keyframe is at 28 at most, before the end at 30.
  expect(Math.max(...moments)).toBeLessThan(Number(animation?.op))
})
