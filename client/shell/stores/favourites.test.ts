/*
 * Exercises the list of starred characters through the store alone: an entry is found by its type
 * and its id as text, display defaults are added on reading only, and a write that storage refuses
 * throws.
 */
import { expect, test, vi } from 'vitest'
import { favoritesStore } from './favourites.ts'

test('a character is starred once, whether its id came as number or text', () => {
  expect(favoritesStore.add('agent', 7, '小满')).toBe(true)
  expect(favoritesStore.add('agent', '7', '小满')).toBe(false)
  expect(favoritesStore.has('rerev', '7')).toBe(false)
  expect(favoritesStore.toggle('agent', 7)).toEqual({ added: false })
  expect(favoritesStore.list()).toEqual([])
})

test('the list shows what can be drawn and stores what was given', () => {
  favoritesStore.add('rerev', '安/1', '安娜', '__img__')
  favoritesStore.add('agent', 'x', '小满')
  // The slash in the slug has to be encoded, or it would split the path. An agent's entry passes
  // through `shown` unchanged, so its emoji stays empty.
  expect(favoritesStore.list()).toMatchObject([
    { avatarImage: '/api/skills/%E5%AE%89%2F1/avatar', emoji: '安' },
    { avatarImage: '', emoji: '' },
  ])
  expect(localStorage.getItem('rerev_favorites_v1')).not.toContain('/api/skills/')
})

test('a full device is told, not hidden', () => {
  vi.stubGlobal('localStorage', { getItem: () => null, clear() {} })
  expect(() => favoritesStore.add('agent', 'x', '小满')).toThrow('收藏保存失败')
})
