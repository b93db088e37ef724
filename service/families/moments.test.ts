/*
 * Checks over HTTP that news noted for one account shows as unread to that account alone, and no
 * longer once `since` has reached its second.
 */
import { expect, test } from 'vitest'
import { momentNews } from '../store/momentNews.ts'
import { testService } from '../testService.ts'

test('news of the feed count until the user has seen them, and for this user alone', async () => {
  const { store, logIn, ask } = testService()
  const [mine, other] = [logIn(), logIn()]
  const hasUnread = async (since: string, { headers } = mine) =>
    (await ask(`/api/moments/unread?since=${encodeURIComponent(since)}`, { headers })).json()

  expect(await hasUnread('2000-01-01 00:00:00')).toEqual({ has_unread: false })
  store.use(momentNews).note(mine.account, new Date(2026, 0, 31, 12, 0, 30).getTime())
  expect(await hasUnread('2026-01-31 12:00:29')).toEqual({ has_unread: true })
  // The comparison is strict: news of 12:00:30 is unread since 12:00:29, but not since 12:00:30.
  expect(await hasUnread('2026-01-31 12:00:30')).toEqual({ has_unread: false })
  expect(await hasUnread('2000-01-01 00:00:00', other)).toEqual({ has_unread: false })
})
