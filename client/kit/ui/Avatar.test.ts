/*
 * Checks what an avatar shows when it has no usable picture: its glyph if given, else the first
 * character of the name.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import Avatar from './Avatar.vue'

test.each([
  [{ name: '林小满', glyph: '🥐' }, '🥐'],
  [{ name: '阿砚', glyph: '顾' }, '顾'],
  [{ name: '阿舟' }, '阿'],
])('without a picture %o shows %s', (props, shown) => {
  expect(mount(Avatar, { props }).text()).toBe(shown)
})

test('a picture that fails to load gives way to the name', async () => {
  const avatar = mount(Avatar, { props: { name: '零雨', picture: '/api/skills/a/avatar' } })
  // Until the error event arrives the picture stands alone, with no letter beside it.
  expect(avatar.text()).toBe('')
  await avatar.get('img').trigger('error')
  expect(avatar.text()).toBe('零')
})
