/*
 * Mounts single icons at size 20 and checks their markup for unknown, outlined and filled names.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import LineIcon from './LineIcon.vue'

const draw = (name: string, filled = false) => mount(LineIcon, { props: { name, filled, size: 20 } })

// Every object inherits `constructor`, so a bare property lookup would find something for that
// name.
test.each(['constructor', 'nothing', ''])('the unknown name "%s" keeps an empty place', (name) => {
  const { element } = draw(name)
  expect(element.children).toHaveLength(0)
  expect(element.getAttribute('style')).toContain('width: 20px')
})

test('a filled icon is drawn solid', () => {
  expect(draw('heart').html()).toContain('<path')
  expect(draw('heart', true).html()).not.toBe(draw('heart').html())
})
