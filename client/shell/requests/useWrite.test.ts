/*
 * Mounts `useWrite`, taps twice at once against a fake service, and compares the requests, return
 * values and toasts. Each row of the table pairs a client function with an answer and the texts
 * the user should be told; an empty list stands for success.
 */
import { expect, test } from 'vitest'
import { recordOf } from '../../../contract/fields.ts'
import { type FakeAnswer, fakeService, offline, refused } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { at, checked, json } from './requestTable.ts'
import { useWrite } from './useWrite.ts'

/**
 * With `retries: 0` a failed answer leaves one request, so the count below shows what the taps
 * alone caused.
 */
const client = {
  checked: checked(recordOf, (id: string) => ['makes', 'POST', at`/api/notes/${id}`], { retries: 0 }),
  json: json((id: string) => ['makes', 'POST', at`/api/notes/${id}`]),
}

test.each<[string, keyof typeof client, FakeAnswer, string[]]>([
  ['a record with a status of its own', 'checked', { status: 'pending' }, []],
  ['a refusal with status 200', 'checked', { success: false, error: '积分不足' }, ['积分不足']],
  ['a refusal by its status alone', 'checked', refused(403), ['保存失败']],
  ['an error page', 'checked', () => new Response('<html>', { status: 502 }), ['保存失败']],
  ['no answer', 'checked', offline, ['保存失败']],
  ['a refusal that the client hands on', 'json', { status: 'error', message: '名字太长' }, ['名字太长']],
])('a write is sent once for two taps, and tells of %s', async (_, row, answer, told) => {
  const service = fakeService({ 'POST /api/notes/:id': answer })
  const { state, toasts } = await mountComposable(useWrite)
  const tap = () => state.write(() => client[row]('a/b'), '保存失败')
  // Both taps leave out the key and so share `undefined`. The first adds it before its work is
  // awaited, so the second returns false at once.
  const taps = Promise.all([tap(), tap()])
  expect(state.isBusy.value).toBe(true)
  expect(await taps).toEqual([told.length === 0, false])
  expect(service.sent('POST /api/notes/:id').map(({ params }) => params)).toEqual([{ id: 'a/b' }])
  expect([toasts(), state.isBusy.value]).toEqual([told, false])
})
