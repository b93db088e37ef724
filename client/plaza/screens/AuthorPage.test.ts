/*
 * Opens an author's page while the list of works is refused, then lets the service recover and
 * retries by the page's own button.
 */
import { expect, test } from 'vitest'
import { defineComponent, h } from 'vue'
import { fakeService, refused } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import { testRole } from '../testRole.ts'
import { providePlaza } from '../usePlaza.ts'
import AuthorPage from './AuthorPage.vue'

test("works that didn't load aren't shown as none, and can be asked for again", async () => {
  const work = testRole('one', { creator_name: '青灯客', download_count: 7 })
  const service = fakeService({ 'GET */plaza/list': refused(400, {}) })
  const { page, tap } = await mountScreen(
    defineComponent(() => {
      providePlaza()
      return () => h(AuthorPage, { author: work })
    }),
  )
  // A failed load must not read as an author without works, neither in words nor as a count of 0.
  expect(page.text()).not.toMatch(/还没有公开|0 作品/)
  service.answer({ 'GET */plaza/list': { status: 'ok', items: [work] } })
  await tap('重试')
  expect(page.text()).toContain('7 总下载')
})
