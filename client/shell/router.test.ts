import { expect, test } from 'vitest'
import { tabStorage } from '../kit/storage.ts'
import { createBackTarget, router } from './router.ts'

test.each(['/story', '/story/7', '/pet-panel/x', '/my-study?a=1'])('%s leads home', async (path) => {
  await router.push('/me')
  await router.push(path)
  expect(router.currentRoute.value.fullPath).toBe('/')
})

test('a create screen leads back to where the user came from', async () => {
  await router.push('/characters')
  await router.push('/create')
  await router.push('/agent?tab=create')
  expect(createBackTarget()).toBe('/characters')
})

test.each([
  [undefined, '/me'],
  ['/create?x=1', '/me'],
  ['https://evil.cn', '/me'],
  ['/agent', '/agent?tab=list'],
  ['/agent?tab=create', '/me'],
  ['/agent?tab=groupchat', '/agent?tab=groupchat'],
])('from %s back to %s', (stored, expected) => {
  if (stored) tabStorage.setText('mi-rel-create-back', stored)
  expect(createBackTarget('/me')).toBe(expected)
})
