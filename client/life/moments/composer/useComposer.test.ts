import { expect, test } from 'vitest'
import { fakeService, offline } from '../../../testing/fakeService.ts'
import { mountComposable } from '../../../testing/mountScreen.ts'
import { useComposer } from './useComposer.ts'

test('a post with a picture whose answer was lost is published once, and anew when it was changed', async () => {
  const service = fakeService({ 'POST /api/moments/user-post': offline })
  const { state, wait } = await mountComposable(useComposer)
  state.addPictures([new File(['x'], 'a.png')])
  await wait(100)
  for (const words of ['', '', '配一句话']) {
    state.text.value = words
    void state.publish()
    await wait(20_000)
  }
  const keys = service
    .sent('POST /api/moments/user-post')
    .map(({ headers }) => headers.get('Idempotency-Key'))
  expect(keys.length).toBeGreaterThan(2)
  expect(new Set(keys).size).toBe(2)
})

test('nobody is announced under a post that only the user can see', async () => {
  fakeService({ 'POST /api/moments/user-post': { success: true } })
  const { state, toasts } = await mountComposable(useComposer)
  state.text.value = '只写给自己'
  state.audience.visibility = 'only_user'
  await state.publish()
  expect(toasts()).toEqual(['✅ 已发布！仅你可见'])
})
