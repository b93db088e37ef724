/*
 * Tests both ways of importing a chat through the service's own routes, plus the analyst and the
 * screenshot layout directly. Each test opens a fresh service with two accounts. Where a model is
 * needed, testPeer plays it and answers by words found in the request, so the replies of one step
 * are worded to trigger the next. The other tests run without a model.
 */
import { crc32 } from 'node:zlib'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { testPeer } from '../../engines/testPeer.ts'
import { testService } from '../../testService.ts'
import { chatAnalyst } from './analysis.ts'
import { sidedLines } from './screenshots.ts'

/**
 * The function send acts for the first account, which also uploads, and stranger for a second one
 * on the same service.
 */
function open(environment?: NodeJS.ProcessEnv) {
  const { logIn, ask, browser, service } = testService(environment)
  const login = logIn()
  async function upload(content: string | Buffer, fields: Record<string, string> = {}) {
    const body = new FormData()
    // Pictures are sent under this name too, so they have to be recognised by their bytes.
    body.append('file', new File([content], 'chat.txt'))
    for (const [name, value] of Object.entries(fields)) body.append(name, value)
    return (await ask('/api/import/upload', { method: 'POST', headers: login.headers, body })).json()
  }
  return { service, account: login.account, send: browser(login), stranger: browser(logIn()), upload }
}

/**
 * 笨蛋 and 电影 each occur on both days, which gives the analysis without a model something repeated
 * to find.
 */
const chat = `[2024-03-05 21:30] 夏夏：哈哈笨蛋，去看电影吗
[2024-03-05 21:31] 我：好啊，我喜欢吃爆米花
[2024-06-01 09:00] 夏夏：生日快乐，笨蛋
[2024-06-01 09:01] 我：晚上再看一场电影`

test('without a model, persona and memory are drawn from the chat', async () => {
  const { upload, send } = open()
  expect(await upload(chat)).toMatchObject({ status: 'ok', parsed_text: chat, need_analyze: true })
  const { data } = await send('/api/import/analyze', { slug: 'x', name: '林夏', parsed_text: chat })
  expect(data).toMatchObject({
    persona: expect.stringMatching(/爱笑.*对用户的称呼：笨蛋.*常聊的话题：.*电影/s),
    memory: expect.stringMatching(/2024年3月5日.*2024年6月1日，我说过“生日快乐.*你喜欢爆米花/s),
  })
})

test('a model reads chunk after chunk, and the progress counts its calls', async () => {
  const { peer, environment } = await testPeer()
  const { service, account } = open(environment)
  peer.onMessage('夏夏', { content: '{"persona":"一段","memory":["- 一段"]}' })
  // The segments' replies contain 一段 and the merged one 全部, so each later request carries the word
  // its own reply is keyed to.
  peer.onMessage('一段', { content: '{"persona":"全部","memory":"- 全部"}' })
  peer.onMessage('全部', { content: '一句话' })
  const analyst = chatAnalyst(service, account)
  const text = `${chat}\n`.repeat(200)
  const steps: string[] = []
  const result = await analyst.analyse({ name: '林夏', basic_info: '', impression: '' }, text, {
    onProgress: ({ phase, current, total }) => steps.push(`${phase} ${current}/${total}`),
  })
  expect(result).toEqual({ persona: '全部', memory: '- 全部', summary: '一句话', speakers: ['夏夏'] })
  expect(analyst.estimate(text).chunks).toBe(3)
  // The total of 5 is three chunks, one merge and one summary. A phase change is reported before
  // its call is counted, hence "merge 3/5" after "segment 3/5".
  expect(steps.join()).toBe('segment 0/5,segment 1/5,segment 2/5,segment 3/5,merge 3/5,merge 4/5,summary 4/5')
})

test('an analysis outlasts a failed summary', async () => {
  const { peer, environment } = await testPeer()
  // A persona given as an object becomes a line of key and value, and a null memory an empty text.
  // The one scripted reply is keyed to 夏夏, and the summary comes out empty.
  peer.onMessage('夏夏', { content: '{"persona":{"性格":"爱笑"},"memory":null}' })
  const analysis = { slug: 'x', name: '林夏', parsed_text: chat }
  expect((await open(environment).send('/api/import/analyze', analysis)).data).toEqual({
    persona: '性格：爱笑',
    memory: '',
    summary: '',
    speakers: ['夏夏'],
  })
})

test('where nobody is called "我", the model is told who becomes the character, and so is the user', async () => {
  const { peer, environment } = await testPeer()
  peer.onMessage('在吗', { content: '{"persona":"爱笑","memory":""}' })
  // 阿树 speaks first, and nobody carries a mark for the user.
  const parsed_text = '阿树：在吗\n小夏：在\n阿树：出来玩\n阿树：快'
  const analyse = async (name: string) =>
    (await open(environment).send('/api/import/analyze', { slug: 'x', name, parsed_text })).data
  expect(await analyse('小夏')).toMatchObject({ speakers: ['小夏'] })
  // This name matches no speaker, and then 阿树 becomes the character.
  expect(await analyse('别名')).toMatchObject({ speakers: ['阿树'] })
  const prompts = peer.getRequests().map(({ body }) => JSON.stringify(body))
  // Both analyses went to the same peer, so the first prompt is the one for 小夏.
  expect(prompts[0]).toContain('“小夏”就是这个人。“阿树”是用户。')
})

// The left side takes the target's name and the right side becomes 我. A time on its own line is
// put before both messages after it, and list numbers and bold marks are dropped. The single word
// 无 means that no chat was found.
test.each([
  [
    '2024-03-05 21:30\n左：在吗\n右：在',
    { parsed_text: '[2024-03-05 21:30] 林夏：在吗\n[2024-03-05 21:30] 我：在' },
  ],
  ['内容如下：\n1. **左**：在吗\n2. **右侧：** 在', { parsed_text: '林夏：在吗\n我：在' }],
  ['无', { error: '截图里没有认出聊天内容' }],
])('a vision model reads a screenshot as %j', async (content, reply) => {
  const { peer, environment } = await testPeer()
  peer.onMessage(/聊天截图/, { content })
  // The peer answers by the prompt's words, so no complete picture is needed.
  const png = Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex')
  expect(await open(environment).upload(png, { target: '林夏' })).toMatchObject(reply)
})

test('the sides of a screenshot are the two speakers, also for the short last line of a bubble', () => {
  const box = (text: string, left: number, right: number, top: number) => ({
    text,
    left,
    right,
    top,
    bottom: top + 28,
  })
  // The clock, the name and the date are left out of the result. The last three boxes are one
  // bubble: 再和你 starts 10 to the right of the line before it, and 说 lies 8 below that line with
  // the same left edge of 150. By its own position 说 would look like the left side.
  const lines = sidedLines([
    box('9:41', 30, 90, 20),
    box('林夏', 290, 350, 95),
    box('昨天 21:30', 260, 380, 170),
    box('在吗', 115, 170, 240),
    box('刚刚下班，还在路上，到家', 150, 400, 330),
    box('再和你', 410, 525, 331),
    box('说', 150, 180, 366),
  ])
  expect(lines).toBe('左：在吗\n右：刚刚下班，还在路上，到家再和你说')
})

test('without a vision model the local reader reads a screenshot', { timeout: 90_000 }, async () => {
  const words = (text: string, x: number, y: number) =>
    `<text x="${x}" y="${y}" font-size="30" font-family="sans-serif">${text}</text>`
  // Hello starts at 110 of 640 and Morning at 420, which places them on different sides.
  const svg = `<svg width="640" height="300">${words('Hello', 110, 100)}${words('Morning', 420, 200)}</svg>`
  const reply = await open().upload(await sharp(Buffer.from(svg)).png().toBuffer(), {
    slug: 'x',
    target: '林夏',
  })
  // No analysis is asked for here because the upload named a slug.
  expect(reply).toMatchObject({ parsed_text: '林夏：Hello\n我：Morning', need_analyze: false })
})

test('a picture too large for the memory is refused by its first bytes', async () => {
  const picture = await sharp({ create: { width: 9, height: 9, channels: 3, background: '#fff' } })
    .png({ progressive: true })
    .toBuffer()
  // A PNG keeps its width at byte 16 and its height at byte 20, so the 9 by 9 picture now claims
  // 16000 by 16000.
  picture.writeUInt32BE(16_000, 16)
  picture.writeUInt32BE(16_000, 20)
  // The checksum covers the header's type and data, bytes 12 to 28. Without a new one the picture
  // could be refused as damaged instead of too large.
  picture.writeUInt32BE(crc32(picture.subarray(12, 29)), 29)
  expect(await open().upload(picture)).toMatchObject({ error: '图片尺寸太大，请换一张小一点的' })
})

test('a job is committed once, its archive is paged, and nobody else reaches either', async () => {
  const { send, stranger } = open()
  // Even sentences are the user's and odd ones the assistant's, which the paging check below
  // counts on.
  const text = Array.from({ length: 250 }, (_, n) => `${n % 2 ? 'AI' : '我'}：第${n}句`).join('\n')
  const commitOf = async (mode: string) => {
    const { job_id } = await send('/api/chat-import/parse', { text, filename: 'paste.txt' })
    return { job_id, ids: [0], mode, names: { 0: '小助手' } }
  }
  const commit = await commitOf('character')
  expect((await stranger('/api/chat-import/commit', commit)).status).toBe(404)
  const made = { status: 200, imported: 1, skipped: 0, failed: 0, created: [{ name: '小助手' }] }
  // Two commits at the same time must share one result, with one character made.
  expect(await Promise.all([1, 2].map(() => send('/api/chat-import/commit', commit)))).toEqual([made, made])
  // The ids [0, 0] would choose the same conversation, but the request is compared as sent and so
  // refused.
  for (const other of [{ mode: 'archive' }, { ids: [0, 0] }]) {
    expect(await send('/api/chat-import/commit', { ...commit, ...other })).toMatchObject({ status: 409 })
  }
  // A new job with the same text: the archive is skipped, yet a second character is made. That
  // explains the two roles and the slug ending in -2 below.
  expect(await send('/api/chat-import/commit', await commitOf('character'))).toMatchObject({
    imported: 0,
    skipped: 1,
  })
  expect((await send('/api/agent-memories/summary')).roles).toHaveLength(2)
  expect(await send('/api/skills/小助手-2/meta')).toMatchObject({ name: '小助手' })

  expect((await send('/api/chat-import/list')).items).toMatchObject([
    { id: '1', title: '小助手', message_count: 250 },
  ])
  expect((await send('/api/chat-import/detail?id=1&offset=199&limit=2')).messages).toEqual([
    { role: 'assistant', content: '第199句' },
    { role: 'user', content: '第200句' },
  ])
  expect((await stranger('/api/chat-import/detail', { id: '1' }, { method: 'DELETE' })).status).toBe(404)
  await send('/api/chat-import/detail', { id: '1' }, { method: 'DELETE' })
  expect((await send('/api/chat-import/list')).items).toEqual([])
})
