/*
 * Drives the feed from outside: the tests post, like and comment over HTTP, move a fake clock and
 * read the feed back. `feedService` sets up one seeded account at 10:00 on 7 March 2026, and its
 * `pass` moves the clock and then runs a scheduler tick, which is how characters get to act. Where
 * wording matters, `testPeer` plays the models with scripted replies, matched against the prompt.
 * Work that a request starts by itself goes on in real time, so those tests poll the feed instead
 * of passing hours.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { type MomentPost, USER } from '../../../contract/characters/moments.ts'
import { testPeer } from '../../engines/testPeer.ts'
import { scheduler } from '../../scheduler.ts'
import { seedCharacters } from '../../seeds/characters.ts'
import { seedLife } from '../../seeds/life.ts'
import { seedMoments } from '../../seeds/moments.ts'
import { momentNews } from '../../store/life/momentNews.ts'
import { momentTasks } from '../../store/life/momentTasks.ts'
import { credits } from '../../store/money/credits.ts'
import { testService } from '../../testService.ts'
import { lifeKeeper } from '../life/keeper.ts'
import { promptSections } from '../promptSections.ts'

test('news of the feed count until the user has seen them, and for this user alone', async () => {
  const { store, logIn, ask } = testService()
  const [mine, other] = [logIn(), logIn()]
  const hasUnread = async (since: string, { headers } = mine) =>
    (await ask(`/api/moments/unread?since=${encodeURIComponent(since)}`, { headers })).json()

  expect(await hasUnread('2000-01-01 00:00:00')).toEqual({ has_unread: false })
  // Month 0 is January. The date is built in local time because `since` is read as local time too.
  store.use(momentNews).note(mine.account, new Date(2026, 0, 31, 12, 0, 30).getTime())
  expect(await hasUnread('2026-01-31 12:00:29')).toEqual({ has_unread: true })
  expect(await hasUnread('2026-01-31 12:00:30')).toEqual({ has_unread: false })
  expect(await hasUnread('2000-01-01 00:00:00', other)).toEqual({ has_unread: false })
})

const HOUR = 3_600_000
/**
 * The PNG signature and four filler bytes, enough to be recognised as a picture. Latin-1 keeps
 * \x89 as one byte; UTF-8 would turn it into two and spoil the signature.
 */
const png = new Blob([Buffer.from('\x89PNG\r\n\x1a\n0000', 'latin1')])

function feedService({ balance = 500, history = false, environment = {} } = {}) {
  // Timers stay real, since the pause before a reaction and `expect.poll` both wait on them and
  // would hang if they were faked.
  vi.useFakeTimers({ now: new Date(2026, 2, 7, 10), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const tested = testService(environment)
  const { service, store, logIn, browser } = tested
  const login = logIn(balance)
  for (const seed of [seedCharacters, seedLife, seedMoments]) seed(service, login.account, { history })
  const user = browser(login)
  const ask = (path: string, body?: object) => user(`/api/moments/${path}`, body)
  // The order counts: `ask` replaces the one spread from `tested`, which stays available as
  // `request` for raw responses, forms and HEAD requests.
  return {
    ...tested,
    ...login,
    request: tested.ask,
    ask,
    feed: async (author = '') => (await ask(`feed?limit=200&agent_id=${author}`)).feed as MomentPost[],
    balance: () => store.use(credits).balance(login.account),
    // With 0 hours the clock stands still and the tick just does what is already due.
    pass: async (hours: number) => {
      vi.setSystemTime(Date.now() + hours * HOUR)
      await scheduler(service).tick()
    },
  }
}

// A day costs 15 here. The balance goes from 20 to 5 on the second day, is too short on the third,
// and after a gift of 30 goes from 35 to 20.
test('switching on is free; each later day is charged once, pauses when short and resumes after a top-up', async () => {
  const { ask, feed, pass, balance, store, account } = feedService({ balance: 20 })
  await ask('enable', { agent_id: '顾砚' })
  await pass(0)
  expect([(await feed('顾砚')).length, balance()]).toEqual([1, 20])

  await pass(24)
  // Pausing and resuming within a paid day must not charge it again, so the balance an hour later
  // is 5 and not lower.
  await ask('toggle-pause', { agent_id: '顾砚' })
  await ask('toggle-pause', { agent_id: '顾砚' })
  await pass(1)
  expect(balance()).toBe(5)

  await pass(24)
  await pass(11)
  expect(await ask('status?agent_id=顾砚')).toMatchObject({
    paused: true,
    pause_reason: expect.stringContaining('积分'),
  })
  // The unpaid day stays empty even though the clock has reached 22:00 on 9 March.
  expect((await feed()).filter(({ ts }) => ts.startsWith('2026-03-09'))).toEqual([])

  store.use(credits).give(account, 30, { category: 'other', note: '充值' }, Date.now())
  await pass(0.1)
  expect([(await ask('status?agent_id=顾砚')).paused, balance()]).toEqual([false, 20])
  await ask('disable', { agent_id: '顾砚' })
  await pass(24)
  // Another day has begun since the character was switched off, and it costs nothing.
  expect(balance()).toBe(20)
})

// The service wakes at 20:00 on 8 March, 34 hours after the start, runs for a few rounds of 36
// seconds and then sleeps for a day.
test('a day that is paid brings its posts, also to a service that runs for a few minutes each evening', async () => {
  const { ask, feed, pass, balance, store } = feedService()
  const evening = async (hours: number) => {
    await pass(hours)
    for (let round = 0; round < 6; round++) await pass(0.01) // A character writes one post at a time
    return (await feed('顾砚')).filter(({ ts }) => ts.startsWith('2026-03-08')).length
  }
  await ask('enable', { agent_id: '顾砚' })
  const told = await evening(34)
  expect([told, balance()]).toEqual([1, 485])

  // A time in the far future makes `due` list the tasks that still lie ahead, so the posts left
  // over from this evening can be counted.
  const waiting = store.use(momentTasks).due(Number.MAX_SAFE_INTEGER)
  const late = waiting.filter(({ kind }) => kind === 'post').length
  expect(late).toBeGreaterThan(0)
  // The clock now shows 9 March, but `evening` still counts posts dated 8 March: the late ones
  // appear under the time they were due, not the time they were written.
  expect(await evening(24)).toBe(told + late)
})

test('the first feed runs at no charge, and a living character posts about its simulated day', async () => {
  const { feed, pass, balance, service, account } = feedService({ history: true })
  expect((await feed()).length).toBeGreaterThan(30)
  // The first step ends at 08:00 on 8 March and the second at 23:00, so the simulated day has
  // events to tell.
  await pass(22)
  await pass(15)
  const today = lifeKeeper(service).open(account, '林小满')?.life.log.history.at(-1)
  const posted = (await feed('林小满')).filter(({ ts }) => ts.startsWith('2026-03-08'))
  // The feed runs from newest to oldest, so the last entry is the first post of the day. If there
  // were no post, the content would be undefined and the check would fail as well.
  expect(today?.events).toContain(posted.at(-1)?.content)
  expect(balance()).toBe(500)
})

test('a like that is sent from a screen opened before the first one takes nothing back', async () => {
  const { ask, feed } = feedService({ history: true })
  const post_id = (await feed()).find(({ author, liked_by_me }) => author !== 'user' && !liked_by_me)?.id
  const states = []
  // An explicit state can be repeated without effect, while leaving `liked` out flips the stored
  // one. Hence the second `true` stays liked and the final undefined turns unliked into liked.
  for (const liked of [true, true, false, undefined])
    states.push((await ask('like', { post_id, liked })).state)
  expect(states).toEqual(['liked', 'liked', 'unliked', 'liked'])
})

test('posts beyond the window of the relationship, and those of other accounts, are out of reach', async () => {
  const { ask, feed, browser, logIn } = feedService({ history: true })
  const oldest = (await feed('顾砚')).at(-1)
  // `oldest` is the last post still inside the window; the two counted here lie before it.
  expect(await ask('feed?agent_id=顾砚')).toMatchObject({ hidden_count: 2 })
  const stranger = browser(logIn())
  // A stranger gets 404, as if the post didn't exist. The account's own user may see it but not
  // remove it, since a character wrote it, and gets 400.
  expect((await stranger('/api/moments/like', { post_id: oldest?.id })).status).toBe(404)
  expect((await ask('remove', { post_id: oldest?.id })).status).toBe(400)

  // Only the clock moves, without a tick: the window slides past the post while nothing else in
  // the feed changes.
  vi.setSystemTime(Date.now() + 3 * 24 * HOUR)
  expect((await feed()).map(({ id }) => id)).not.toContain(oldest?.id)
  expect((await ask(`post?post_id=${oldest?.id}`)).status).toBe(404)
})

test('a blocked character neither reacts to a post nor is told of it, and nobody sees a private one', async () => {
  const { ask, feed, pass, service, account } = feedService()
  for (const agent_id of ['顾砚', '阿舟']) await ask('enable', { agent_id })
  // 顾砚 is both blocked and mentioned, and the block must win.
  await ask('user-post', { content: '去爬山', blocked_ids: ['顾砚'], mention_ids: ['顾砚', '阿舟'] })
  const secret = { content: '悄悄话', visibility: 'only_user', mention_ids: ['阿舟'] }
  const { post_id } = await ask('user-post', secret)
  await ask('comment', { post_id, content: '只给自己看' })
  await pass(0)
  // The newest post comes first, so the private one leads. Its mention of 阿舟 brings neither a like
  // nor a reply.
  expect(await feed('user')).toMatchObject([
    { likes: [], comments: [{ author: USER, replies: [] }] },
    { likes: ['agent:阿舟'], comments: [{ author: 'agent:阿舟' }] },
  ])
  // The prompt is searched as one string, so a post that leaked into any section would be found.
  const told = (characterKey: string) =>
    JSON.stringify(promptSections(service, { account, characterKey, lines: [] }))
  expect(told('阿舟')).toContain('去爬山')
  expect(told('阿舟') + told('顾砚')).not.toContain('悄悄话')
  expect(told('顾砚')).not.toContain('去爬山')
})

test('the author answers a comment by itself, in the words of the model and in the same thread', async () => {
  const { peer, environment } = await testPeer()
  // The reply holds a line break that the stored comment must lose.
  peer.onMessage(/回复对方的评论「还有吗」/, { content: '有，\n明天给你。' })
  const { ask, feed } = feedService({ history: true, environment })
  const post = (await feed('阿舟'))[0]
  await ask('comment', { post_id: post?.id, content: '还有吗', parent_id: post?.comments[0]?.id })
  // No `pass` is needed: commenting itself starts the character's answer, after a short real
  // pause.
  await expect
    .poll(async () => (await feed('阿舟'))[0]?.comments[0]?.replies)
    .toContainEqual(expect.objectContaining({ name: '阿舟', content: '有，明天给你。', reply_to_name: '我' }))
})

test('a comment waits until the vision model has seen the picture', async () => {
  const { peer, environment } = await testPeer()
  let finishLooking = () => {}
  // Holds back the vision model's reply until the test calls `finishLooking`, so that the tick in
  // between meets a picture without a description.
  const looked = new Promise<void>((resolve) => {
    finishLooking = resolve
  })
  peer.onMessage(/图里有什么/, () => looked.then(() => ({ content: '一只橘猫' })))
  peer.onMessage(/图里是：一只橘猫/, { content: '好胖的猫' })
  // Catches the remaining prompts. A comment written too early would lack the description and come
  // out as 什么图？.
  peer.onMessage(/./, { content: '什么图？' })
  const { request, headers, ask, feed, pass } = feedService({ environment })
  await ask('enable', { agent_id: '阿舟' })
  const body = new FormData()
  body.append('images', png, 'photo.png')
  body.append('mention_ids', '阿舟')
  const posted = await request('/api/moments/user-post', { method: 'POST', headers, body })
  const { post_id } = (await posted.json()) as { post_id: string }
  // The reaction may be due by now, but this tick must skip it because the picture is still being
  // looked at.
  await pass(0)
  finishLooking()
  await expect
    .poll(async () => (await feed()).find(({ id }) => id === post_id)?.comments, { timeout: 4000 })
    .toContainEqual(expect.objectContaining({ name: '阿舟', content: '好胖的猫' }))
})

test('a post gets the picture that the model drew for it', async () => {
  const { peer, environment } = await testPeer()
  peer.onMessage(/./, { content: '今天的云' })
  peer.onImage(/今天的云/, { image: { b64Json: Buffer.from(await png.arrayBuffer()).toString('base64') } })
  const { request, headers, ask, feed, pass } = feedService({ environment })
  await ask('enable', { agent_id: '阿舟' })
  const drawn = async () => {
    // Writing the post and drawing its picture are separate tasks, the second added by the first,
    // so each poll moves on 36 seconds and ticks again.
    await pass(0.01)
    return (await feed('阿舟')).find(({ content }) => content === '今天的云')?.images[0] ?? ''
  }
  await expect.poll(drawn, { timeout: 4000 }).toMatch(/^\/api\/files\//)
  expect((await request(await drawn(), { method: 'HEAD', headers })).status).toBe(200)
})

test('only real pictures are stored, and they go with their post', async () => {
  const { request, headers, ask, feed } = feedService()
  async function send(...pictures: Blob[]) {
    const body = new FormData()
    for (const picture of pictures) body.append('images', picture, 'photo.png')
    return (await request('/api/moments/user-post', { method: 'POST', headers, body })).status
  }
  // Both files are called photo.png, so the bytes have to decide. One bad file refuses the whole
  // request, the good picture included.
  expect([await send(png, new Blob(['<svg onload="x()"/>'])), await send(png, png)]).toEqual([400, 200])
  const [post, ...others] = await feed()
  const picture = async () => (await request(post?.images[1] ?? '', { method: 'HEAD', headers })).status
  // `others` is empty because the refused request has left no post behind.
  expect([others, await picture()]).toEqual([[], 200])
  await ask('remove', { post_id: post?.id })
  expect(await picture()).toBe(404)
})

test("a model's comment of thousands of lines is cut to 300 characters", async () => {
  const { peer, environment } = await testPeer()
  // 19,000 repeats of two characters make 38,000, which is less than the chunk size.
  peer.onMessage(/./, { content: '好\n'.repeat(19_000) }, { chunkSize: 40_000 })
  const { ask, feed } = feedService({ environment })
  await ask('enable', { agent_id: '阿舟' })
  await ask('user-post', { content: '下班了', mention_ids: ['阿舟'] })
  const comment = async () => (await feed(USER))[0]?.comments[0]?.content ?? ''
  await expect.poll(comment, { timeout: 10_000 }).toHaveLength(300)
})

// The speaker's name, the quotation marks, the emphasis, the sticker mark and the picture link all
// have to go, leaving the bare sentence.
test("a character's post is plain text, whatever its model puts around it", async () => {
  const { peer, environment } = await testPeer()
  peer.onMessage(/发一条朋友圈/, {
    content: '**顾砚：**\n“今天*也*开门了。[表情：开心]![茶](/pictures/tea.webp)”',
  })
  const { ask, feed, pass } = feedService({ environment: { ...environment, PICTURE_MODEL: '' } })
  await ask('enable', { agent_id: '顾砚' })
  await pass(0)
  expect((await feed('顾砚'))[0]?.content).toBe('今天也开门了。')
})
