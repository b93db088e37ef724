/*
 * Mounts the memory tip with a faked service answer and reads the text and tiers it shows.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { fakeService } from '../../../testing/fakeService.ts'
import MemUpgradeModal from './MemUpgradeModal.vue'

async function openTip(slug: string, answer?: object) {
  fakeService({ '*': () => answer ?? {} })
  const tip = mount(MemUpgradeModal, { props: { slug, agentName: '小满', tipCount: 8, visible: true } })
  await flushPromises()
  // Searched in the whole document, not in the mounted wrapper, so the tip has to be attached to
  // the page.
  const box = document.querySelector('.tip')
  return {
    tip,
    text: box?.textContent?.replace(/\s+/g, ' ') ?? '',
    tiers: box?.querySelectorAll('.tier') ?? [],
  }
}

// The entry for `a1` outranks the default `free`. `vip` has no name in the client's table, so its
// id is the label.
test('the tip names the tier of the character and what the others would remember', async () => {
  const tiers = { free: { rounds: 12, price: 1 }, vip: { rounds: 99, price: 9 } }
  const { text, tiers: shown } = await openTip('a1', { default: 'free', current: { a1: 'vip' }, tiers })
  expect(text).toContain('你和小满聊了8条，当前vip只记得99轮。')
  expect(text).toContain('每档1/9积分/轮（上限）')
  expect(Array.from(shown, ({ textContent }) => textContent)).toEqual(['基础档12轮', 'vip99轮当前'])
})

// An empty answer makes `contextTiersOf` use the built-in catalogue and the tier `free`.
test('without an answer the usual tiers are shown', async () => {
  const { text } = await openTip('a1')
  expect(text).toContain('当前基础档只记得10轮。')
  expect(text).toContain('每档2/4/6/8积分/轮（上限）')
})
