/*
 * Checks that `useRealname` asks for the status again when the answer to a verification is lost.
 */
import { expect, test } from 'vitest'
import { fakeService, offline } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { useRealname } from './useRealname.ts'

test('who was verified although the answer was lost is shown as verified', async () => {
  let isVerified = false
  fakeService({
    'GET /api/server/realname-status': () => ({ verified: isVerified, maskedName: '张*' }),
    'POST /api/server/id2-verify': () => {
      // The service records the verification before the connection drops, so the status request
      // alone can tell that it worked.
      isVerified = true
      return offline()
    },
  })
  const { state, wait } = await mountComposable(useRealname)
  Object.assign(state.form, { name: '张三', certNo: '11010519491231002X', hasAgreed: true })
  await Promise.all([state.submit(), wait(9000)])
  expect(state.status.value).toMatchObject({ verified: true, maskedName: '张*' })
})
