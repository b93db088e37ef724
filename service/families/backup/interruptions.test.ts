// What happens beside a restore or an erasure, and after one was killed.
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createApp } from '../../app.ts'
import { bulkWork } from '../../bulkWork.ts'
import { openService } from '../../openService.ts'
import { scheduler } from '../../scheduler.ts'
import { characters } from '../../store/characters/characters.ts'
import { skills } from '../../store/characters/skills.ts'
import { turns } from '../../store/chats/turns.ts'
import { credits } from '../../store/money/credits.ts'
import { cloudFolder, type Phone, phone } from './testPhone.ts'

vi.setConfig({ testTimeout: 60_000 })

/**
 * Spends 300 credits in 3000 charges of 0.1, so an account that began with 500 has 200 left. The
 * sheer number of rows is what lets the tests below catch a restore or an erasure halfway.
 */
function talkAtLength({ store, account, now, say }: Phone, key: string) {
  store.transaction(() => {
    for (let count = 0; count < 3000; count++) {
      say(key, `第 ${count} 句`)
      store.use(credits).charge(account, 0.1, { category: 'chat', note: '主聊' }, now() + count)
    }
  })
}

const count = ({ all }: Phone, rows: string) => Number(all(`select count(*) as count from ${rows}`)[0]?.count)

/**
 * Gives the event loop a turn between two looks, so that the watched work can go on. It has no
 * limit of its own: a condition that stays false ends with the timeout of the test.
 */
async function until(isSo: () => boolean) {
  while (!isSo()) await nextTurn()
}

test('what is written during a restore that fails is kept, and no job sees the half-restored account', async () => {
  const cloud = cloudFolder()
  const old = phone(cloud)
  old.store.use(skills).add(old.account, '小路', { name: '小路' }, old.now())
  old.remember('顾砚', '- 备份里的')
  old.store.use(characters).change(old.idOf('顾砚'), { read_until: 7 })
  talkAtLength(old, '顾砚')
  await old.save()

  const fresh = phone(cloud)
  const { store, account, now } = fresh
  const memory = fresh.character('顾砚')?.memory
  const job = vi.fn<() => void>()
  scheduler(fresh.service).every('test', 1, job)
  // The loop in `talkAtLength` counts from 0 to 2999, so this refuses the last message that it
  // said, and the restore fails after it has begun to write.
  store.db.exec(
    "create trigger fails before insert on chat_message when new.content = '第 2999 句' begin select raise(abort, 'full'); end",
  )
  const restored = fresh.restore()
  // A new account has one ledger entry, its 500 credits. A second one shows that the restore is
  // writing.
  await until(() => count(fresh, 'credit_entry') > 1)
  // A sale on the plaza and the mark of a chat as read don't wait; the user's messages do
  store.use(credits).give(account, 7, { category: 'other', note: '广场角色收入' }, now())
  store.use(characters).change(fresh.idOf('顾砚'), { read_until: 9 })
  // Awaiting these here would let the restore end first, and the tick below would no longer fall
  // into it.
  const sent = ['小路', '顾砚'].map((key) => fresh.call(`/api/chat/${key}/send`, { message: '在吗' }))
  await scheduler(fresh.service).tick()

  expect(await restored).toMatchObject({ success: false })
  // 小路 exists in the backup alone, so the 404 shows that its message was judged after the
  // half-restored rows were gone.
  expect((await Promise.all(sent)).map(({ status }) => status)).toEqual([404, 200])
  expect(job).not.toHaveBeenCalled()
  expect(fresh.said('顾砚')).toContain('在吗')
  expect(fresh.character('顾砚')?.memory).toBe(memory)
  expect(fresh.all('select amount, line from credit_entry order by line')).toEqual([
    { amount: 500, line: 1 },
    { amount: 7, line: 2 },
    { amount: -2, line: 3 },
  ])
})

test.each([
  ['/api/user/clear-all', 'DELETE', { account: 2, character: 6, chat_message: 0 }],
  ['/api/user/reset', 'DELETE', { account: 2, character: 1, credit_entry: 0 }],
  ['/api/user/delete-account', 'POST', { account: 1, character: 0, credit_entry: 0 }],
])('%s is finished by the next start when it was killed', async (path, method, left) => {
  const user = phone(undefined, 1)
  talkAtLength(user, '顾砚')
  const before = count(user, 'chat_message')
  const answer = user.call(path, { confirm: true }, { method })
  // The first missing messages show that the erasure is under way.
  await until(() => count(user, 'chat_message') < before)
  // What a kill leaves is the store as of its last commit
  const DATA_DIR = cloudFolder()
  user.store.db.prepare('vacuum into ?').run(join(DATA_DIR, 'service.sqlite'))
  await answer

  const service = openService({ DATA_DIR, DEVELOPER_PASSWORD: 'set' })
  onTestFinished(() => service.store.close())
  const counted = (rows: string) => service.store.db.prepare(`select 1 from ${rows}`).all().length
  const messagesOf = (account: number) =>
    counted(`chat_message join character on id = character_id where account_id = ${account}`)
  const neighbours = messagesOf(1)
  // Proves that the copy was taken midway: some messages are gone, but over 2000 are still there.
  expect(messagesOf(user.account)).toBeGreaterThan(2000)
  // The request isn't repeated to this second service, so the work awaited next comes from
  // starting it on the copied store.
  createApp(service)
  await service.store.use(bulkWork).ended(user.account)
  expect({
    account: counted('account where id <= 2'),
    character: counted(`character where account_id = ${user.account}`),
    chat_message: messagesOf(user.account),
    credit_entry: counted(`credit_entry where account_id = ${user.account}`),
  }).toMatchObject(left)
  // The note of the open erasure has to go as well, or the next start would find it again.
  expect([messagesOf(1), counted('open_erasure')]).toEqual([neighbours, 0])
})

test('a reset that failed is not finished behind the back of the user', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const user = phone()
  user.store.db.exec("create trigger fails before delete on skill begin select raise(abort, 'full'); end")
  const said = user.said('顾砚')
  expect(await user.call('/api/user/reset', undefined, { method: 'DELETE' })).toMatchObject({ ok: false })
  // The messages are still there and no open erasure is noted, so a later start has nothing to
  // finish.
  expect([user.said('顾砚'), count(user, 'open_erasure')]).toEqual([said, 0])
})

test.each([
  ['/api/chat/顾砚/clear', 'POST'],
  ['/api/skills/顾砚', 'DELETE'],
])('%s takes a long chat whole, refunds its open turn and leaves the other chats', async (path, method) => {
  const user = phone()
  talkAtLength(user, '顾砚')
  const id = user.idOf('顾砚')
  user.store.use(turns).add(id, { client_msg_id: 'open', at: user.say('顾砚', '在吗'), price: 2, search: 0 })
  const others = count(user, `chat_message where character_id != ${id}`)
  expect(await user.call(path, {}, { method })).toMatchObject({ success: true })
  // 500 credits less 3000 charges of 0.1 are 200, and the open turn gives back its price of 2.
  expect([count(user, 'chat_message'), user.balance()]).toEqual([others, 202])
})
