import { expect, test, vi } from 'vitest'
import { albumstore } from './album.ts'

test('a picture is kept once, the newest shown first', () => {
  vi.spyOn(Date, 'now').mockReturnValueOnce(1).mockReturnValueOnce(1)
  expect(albumstore.add([{ imageUrl: '/a.png' }, { imageUrl: '/a.png' }, { imageUrl: '' }])).toBe(1)
  expect(albumstore.add([{ imageUrl: '/b.png', sourceType: 'rerev', sourceName: '安' }])).toBe(1)
  const [newest, oldest] = albumstore.list()
  expect(newest).toMatchObject({ imageUrl: '/b.png', sourceType: 'rerev' })
  expect(oldest).toMatchObject({ imageUrl: '/a.png', sourceType: 'unknown', sourceName: '' })
  albumstore.remove([oldest?.id ?? ''])
  expect(albumstore.list()).toEqual([newest])
})

test('a full device keeps the last 200', () => {
  let stored: string | null = null
  const setItem = (_key: string, value: string) => {
    if (JSON.parse(value).length > 200) throw new DOMException('full', 'QuotaExceededError')
    stored = value
  }
  vi.stubGlobal('localStorage', { getItem: () => stored, setItem, clear() {} })
  albumstore.add(Array.from({ length: 230 }, (_, place) => ({ imageUrl: `/${place}.png` })))
  expect(albumstore.count()).toBe(200)
  expect(albumstore.list().some(({ imageUrl }) => imageUrl === '/229.png')).toBe(true)
  expect(albumstore.list().some(({ imageUrl }) => imageUrl === '/29.png')).toBe(false)
})
