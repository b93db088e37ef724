/*
 * Checks what the album takes in and what `add` counts, with working storage and with a full one.
 */
import { expect, test, vi } from 'vitest'
import { fillStorage } from '../../testing/fullStorage.ts'
import { albumstore } from './album.ts'

test('a picture is kept once, the newest shown first', () => {
  // Adding a picture reads the clock twice, for its id and its timestamp. Both get 1 here, so the
  // second picture, at the real time, is surely newer.
  vi.spyOn(Date, 'now').mockReturnValueOnce(1).mockReturnValueOnce(1)
  expect(albumstore.add([{ imageUrl: '/a.png' }, { imageUrl: '/a.png' }, { imageUrl: '' }])).toBe(1)
  expect(albumstore.add([{ imageUrl: '/b.png', sourceType: 'rerev', sourceName: '安' }])).toBe(1)
  const [newest, oldest] = albumstore.list()
  expect(newest).toMatchObject({ imageUrl: '/b.png', sourceType: 'rerev' })
  expect(oldest).toMatchObject({ imageUrl: '/a.png', sourceType: 'unknown', sourceName: '' })
  albumstore.remove([oldest?.id ?? ''])
  expect(albumstore.list()).toEqual([newest])
})

test('a full device takes no new picture, and keeps those it has', () => {
  const kept = Array.from({ length: 230 }, (_, place) => ({ imageUrl: `/${place}.png` }))
  albumstore.clear()
  expect(albumstore.add(kept)).toBe(230)
  fillStorage()
  // The picture joins only the list that was read; as writing it fails, `add` returns 0 and the
  // stored 230 stay.
  expect(albumstore.add([{ imageUrl: '/new.png' }])).toBe(0)
  vi.unstubAllGlobals()
  expect(albumstore.count()).toBe(230)
})
