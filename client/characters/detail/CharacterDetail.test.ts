/*
 * Mounts the detail page of one character against a fake service and works it by its buttons. The
 * block tests cover both kinds of service: one that keeps no blocks, where the local store
 * decides, and one that does, where its status and its refusal count.
 */
import { expect, test } from 'vitest'
import { question } from '../../shell/notices/notices.ts'
import { fakeService, refused } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import CharacterDetail from './CharacterDetail.vue'

/**
 * The wait lets the loads that start with the page finish before anything is tapped.
 */
async function open() {
  const { page, tap, wait, toasts, router, screen } = await mountScreen(CharacterDetail, {
    props: { slug: 'lin' },
  })
  await wait(300)
  return { tap, wait, toasts, router, close: () => screen.unmount(), text: () => page.text() }
}

test('a block holds and is lifted where the service keeps none, and its status tells of none', async () => {
  // The entry has no blocked field, so it must not overwrite the local block.
  fakeService({ 'GET /api/proactive/status': { agents: [{ slug: 'lin', enabled: true }] } })
  const first = await open()
  await first.tap('拉黑')
  question.answer(true)
  await first.wait(300)
  // The second page starts anew and can know of the block only from what was stored.
  first.close()

  const { tap, wait, toasts, text } = await open()
  expect(text()).toContain('取消拉黑')
  await tap('取消拉黑')
  await wait(300)
  expect([toasts(), text().includes('取消拉黑')]).toEqual([['已取消拉黑'], false])
})

test('a block that the service keeps is shown, and stays when it isn’t lifted there', async () => {
  // Unlike a 404, a 500 means that the service knows blocks but didn't take this one.
  fakeService({
    'GET /api/proactive/status': { agents: [{ slug: 'lin', blocked: true }] },
    'POST /api/proactive/block/lin': refused(500),
  })
  const { tap, wait, toasts, text } = await open()
  await tap('取消拉黑')
  await wait(300)
  expect([toasts(), text().includes('取消拉黑')]).toEqual([['操作失败，请重试'], true])
})

test('every character’s page leads to the first meeting', async () => {
  fakeService()
  const { tap, router } = await open()
  await tap('初见')
  expect(router.currentRoute.value.path).toBe('/intro/lin')
})
