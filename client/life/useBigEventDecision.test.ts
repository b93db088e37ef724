/*
 * Runs one big event decision for each kind of answer from a fake service, and checks the request,
 * the notice and whether `decided` is called. The last two fields of a row are the expected notice
 * and whether the event counts as decided.
 */
import { expect, test, vi } from 'vitest'
import { toasts } from '../shell/notices/notices.ts'
import { fakeService } from '../testing/fakeService.ts'
import { useBigEventDecision } from './useBigEventDecision.ts'

// The same refusal stands here twice: with status 200 the event stays open, with 409 it is over,
// so `decided` is expected although the notice tells of an error.
test.each<[what: string, answer: () => Response, text: string, isDecided: boolean]>([
  [
    'an outcome',
    () => Response.json({ success: true, event: { outcome: '搬进了新家' } }),
    '搬进了新家',
    true,
  ],
  ['no outcome', () => Response.json({ success: true }), '已做出选择', true],
  [
    'a refusal',
    () => Response.json({ success: false, error: '这件事已经过去了' }),
    '这件事已经过去了',
    false,
  ],
  [
    'the end of the event',
    () => Response.json({ success: false, error: '这件事已经过去了' }, { status: 409 }),
    '这件事已经过去了',
    true,
  ],
  ['a failure', () => Response.json({ success: true }, { status: 500 }), '选择失败，请稍后再试', false],
  ['no JSON', () => new Response('ok'), '选择失败，请稍后再试', false],
  ['nothing in it', () => Response.json(null), '选择失败，请稍后再试', false],
])('an answer with %s is told as it is', async (_what, answer, text, isDecided) => {
  // The notices are shared by all rows; a leftover one could pass for this row's.
  toasts.value = []
  const { requests } = fakeService({ '*': answer })
  const decided = vi.fn<() => void>()
  const { choose, isDeciding } = useBigEventDecision(() => 'a/b', decided)
  await Promise.all([choose('搬'), choose('不搬')]) // The second tap comes while the first is on its way
  // One URL in the list proves that the second tap sent nothing, and `%2F` that a slash in the id
  // can't split the path.
  expect(requests.map(({ url }) => url)).toEqual(['/api/agent/life/a%2Fb/big-events/choose'])
  expect(toasts.value.at(-1)?.text).toBe(text)
  expect(decided).toHaveBeenCalledTimes(Number(isDecided))
  expect(isDeciding.value).toBe(false)
})
