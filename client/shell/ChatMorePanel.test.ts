/*
 * Mounts the panel with two sliders and a switch, then taps through its rows and the close button.
 * Sliders prove that opening one closes the other, and the spy `toggle` counts how often the
 * switch answers.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import ChatMorePanel from './ChatMorePanel.vue'

/**
 * Searches the whole document, since `mount` without `attachTo` leaves the wrapper's own root
 * outside it.
 */
const find = (selector: string) => document.querySelector<HTMLElement>(selector)
const row = (label: string) =>
  [...document.querySelectorAll<HTMLElement>('.settings-row-line')].find(({ textContent }) =>
    textContent?.includes(label),
  )

test('one slider is open at a time, and a switch answers each tap once', async () => {
  const toggle = vi.fn<() => void>()
  const slider = { type: 'slide', min: 0, max: 40 } as const
  // The first value carries a unit and the second is a bare number; the range input must get "20"
  // out of "20 轮".
  const items = [
    { ...slider, key: 'a', label: '记忆轮数', value: '20 轮', scaleL: '少' },
    { ...slider, key: 'b', label: '回复长度', value: 5 },
    { type: 'switch', label: '自动朗读', checked: true, onClick: toggle } as const,
  ]
  const panel = mount(ChatMorePanel, { props: { items } })
  const tap = async (element: HTMLElement | null | undefined) => {
    element?.click()
    await panel.vm.$nextTick()
  }

  await tap(row('记忆轮数'))
  expect(find('input[type=range]')).toHaveProperty('value', '20')
  await tap(row('回复长度'))
  expect(document.querySelectorAll('input[type=range]')).toHaveLength(1)
  expect(find('input[type=range]')?.getAttribute('aria-label')).toBe('回复长度')
  await tap(row('回复长度'))
  expect(find('input[type=range]')).toBeNull()

  // The click bubbles from the switch to its row; answered by both, it would count 2.
  await tap(find('[role=switch]'))
  expect(toggle).toHaveBeenCalledTimes(1)
  await tap(row('自动朗读'))
  expect(toggle).toHaveBeenCalledTimes(2)

  await tap(find('[aria-label=关闭]'))
  expect(panel.emitted('close')).toHaveLength(1)
})
