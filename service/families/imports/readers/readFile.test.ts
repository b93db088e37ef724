/*
 * Feeds small made-up files through the reader, from name and bytes to messages, and checks what
 * comes out or with which words a file is refused. Cases stand as rows of tables that share one
 * assertion. Talks are flattened to "speaker>words" where only those matter, while the assistants'
 * exports are compared as whole conversations with title, source, time and thinking. The refusals
 * at the end use cut, forged or overfilled input, sized to meet a certain check.
 */
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { readFile } from './readFile.ts'

const hex = (digits: string) => Buffer.from(digits, 'hex')
const json = (value: unknown) => JSON.stringify(value)
/**
 * Strings become UTF-8 bytes, so they pass through the same decoding as an uploaded file.
 */
const read = (name: string, content: string | Uint8Array) =>
  readFile(name, typeof content === 'string' ? strToU8(content) : content)

async function saidIn(name: string, content: string | Uint8Array) {
  const { conversations } = await read(name, content)
  return conversations.flatMap(({ messages }) => messages.map((one) => `${one.speaker}>${one.content}`))
}

// Each row holds the same two messages in another form, so one expectation serves them all. In the
// CSV rows with IsSender or is_self both lines bear the name 林夏: the flag must win over the name
// to make the second line 我. The ZIP also holds a JSON file without messages and a picture, which
// must add nothing.
test.each([
  ['a.txt', '\ufeff林夏：在吗\r\n我：在'],
  ['gbk.txt', hex('c1d6cfc4a3bad4dac2f00aced2a3bad4da')],
  ['utf16.txt', Buffer.from('\ufeff林夏：在吗\n我：在', 'utf16le')],
  ['utf16be.txt', Buffer.from('\ufeff林夏：在吗\n我：在', 'utf16le').swap16()],
  ['timed.txt', '[2024-03-05 21:30] 林夏: 在吗\n[2024-03-05 21:31] 我: 在'],
  [
    'headed.txt',
    '消息对象:林夏\n\n2024-03-05 21:30:00 林夏(10001)\n在吗\n\n2024-03-05 21:31:00 我(10002)\n在',
  ],
  ['named.txt', '林夏 2024/3/5 21:30\n在吗\n我 2024/3/5 21:31\n在'],
  ['a.md', '# 记录\n\n**林夏**：在吗\n\n**我**：在'],
  [
    'a.csv',
    'StrTime,NickName,IsSender,StrContent\n2024-03-05 21:30,林夏,0,在吗\n2024-03-05 21:31,林夏,1,"在"',
  ],
  ['sheet.csv', 'time,name,is_self,text\n2024-03-05 21:30,林夏,FALSE,在吗\n2024-03-05 21:31,林夏,TRUE,在'],
  ['bare.csv', '2024-03-05 21:30;林夏;在吗\n2024-03-05 21:31;我;在'],
  [
    'a.json',
    json({
      data: {
        messages: [
          { sender: '林夏', text: '在吗' },
          { role: 'user', content: '在' },
        ],
      },
    }),
  ],
  ['a.jsonl', `${json({ from: '林夏', text: '在吗' })}\n${json({ from: 'me', text: '在' })}`],
  ['a.html', '<style>p{}</style><script>alert("甲：乙")</script><p><b>林夏</b>：在吗</p><p>我：在</p>'],
  [
    'b.html',
    '<div class="left"><i class="from_name">林夏</i><p class="text">在吗</p></div><div class="right"><p class="text">在</p></div>',
  ],
  [
    'data.html',
    `<script>var data = ${json([
      { name: '林夏', text: '在吗' },
      { name: '我', text: '在' },
    ])};</script>`,
  ],
  [
    'a.zip',
    zipSync({
      '记录/a.txt': strToU8('林夏：在吗\n我：在'),
      'user.json': strToU8('{"id":1}'),
      'a.png': hex('00'),
    }),
  ],
])('%s is read', async (name, content) => {
  expect(await saidIn(name, content)).toEqual(['林夏>在吗', '我>在'])
})

test('headings and notes inside an answer are no speakers', async () => {
  // 注意 comes three times, more often than User or Assistant. The form must therefore be chosen
  // because both sides appear in it, not by the highest count.
  const answer = '## 步骤\n注意：先烧水\n注意：再下面\n注意：别糊'
  expect(await saidIn('a.md', `## User\n怎么煮面\n## Assistant\n${answer}`)).toEqual([
    '我>怎么煮面',
    `AI>${answer}`,
  ])
})

// In the timetable, one line fits a timed form and three fit "name：", so 1 * 3 >= 3 would let the
// timed form through. It loses because the text opens with 我, one of the two sides. The other rows
// likewise hold dates or labels that could be mistaken for marks.
test.each([
  [
    'a timetable',
    '我：几点开会\nAI：安排如下：\n10:30\n小会\n14:00 大会：讨论\n我：好',
    ['我>几点开会', 'AI>安排如下：\n10:30\n小会\n14:00 大会：讨论', '我>好'],
  ],
  [
    'a date that somebody wrote',
    '林夏：你生日几号\n我：是这天\n2000-03-05\n林夏：记下了',
    ['林夏>你生日几号', '我>是这天\n2000-03-05', '林夏>记下了'],
  ],
  [
    'a date within a message that has a time',
    '[2024-03-05 21:30] 林夏：是这天\n2000-03-05\n[2024-03-05 21:31] 我：好',
    ['林夏>是这天\n2000-03-05', '我>好'],
  ],
  [
    'a question inside an answer',
    'User: 写个访谈\nAI: 好的\n问：你几岁\n答：三岁\nUser: 谢谢\nAI: 不客气',
    ['我>写个访谈', 'AI>好的\n问：你几岁\n答：三岁', '我>谢谢', 'AI>不客气'],
  ],
  [
    'a third who says little',
    '林夏：在吗\n阿树：在\n小周：我也在\n林夏：走吧\n阿树：好\n林夏：快点\n阿树：来了',
    ['林夏>在吗', '阿树>在', '小周>我也在', '林夏>走吧', '阿树>好', '林夏>快点', '阿树>来了'],
  ],
  [
    'dates between the messages',
    '2024-03-05\n\n林夏：在吗\n\n—— 2024-03-06 ——\n我：在',
    ['林夏>在吗', '我>在'],
  ],
])('%s keeps its place', async (_what, text, said) => {
  expect(await saidIn('a.txt', text)).toEqual(said)
})

const node = (parent: string | null, role: string, text: string) => ({
  parent,
  message: { author: { role }, content: { parts: [text] } },
})

// In the first tree, c and t both hang on b. Walking back from current_node goes d, t, b, a and so
// leaves out the rewritten answer c. The second tree has no current_node and is walked down from
// its root.
test.each([
  [
    'chatgpt',
    {
      current_node: 'd',
      mapping: {
        a: node(null, 'system', '规则'),
        b: node('a', 'user', '问题'),
        c: node('b', 'assistant', '被重写的回答'),
        t: {
          parent: 'b',
          message: { content: { content_type: 'thoughts', thoughts: [{ content: '想想' }] } },
        },
        d: node('t', 'assistant', '回答'),
      },
    },
  ],
  [
    'deepseek',
    {
      mapping: {
        root: { children: ['1'] },
        1: {
          parent: 'root',
          children: ['2'],
          message: { fragments: [{ type: 'REQUEST', content: '问题' }] },
        },
        2: {
          parent: '1',
          message: {
            fragments: [
              { type: 'THINK', content: '想想' },
              { type: 'RESPONSE', content: '回答' },
            ],
          },
        },
      },
    },
  ],
  [
    'claude',
    {
      chat_messages: [
        { sender: 'human', text: '问题' },
        {
          sender: 'assistant',
          content: [
            { type: 'thinking', thinking: '想想' },
            { type: 'text', text: '回答' },
          ],
        },
      ],
    },
  ],
])('an export of the form %s gives the shown branch with its thinking', async (source, conversation) => {
  // The file name is the same for all three, so only the shape of the data can tell the source.
  const { conversations } = await read(
    'conversations.json',
    json([{ title: '旧事', create_time: 1.7e9, ...conversation }]),
  )
  const messages = [
    { speaker: '我', content: '问题' },
    { speaker: 'AI', content: '回答', thinking: '想想' },
  ]
  // The time goes in as seconds, 1.7e9, and must come out as milliseconds, 1.7e12.
  expect(conversations).toEqual([{ title: '旧事', source, createdAt: 1.7e12, messages }])
})

/**
 * About 229,000 characters, above the 128 * 1024 that are parsed in one go, so the list is walked
 * item by item. The quote, brackets and backslash in each message would mislead a scan that didn't
 * skip strings.
 */
const long = json([
  { messages: Array.from({ length: 5000 }, (_, n) => ({ role: 'user', content: `"]}\\${n} 这是一条消息` })) },
])

test('a document too large for one step is read whole', async () => {
  const said = await saidIn('a.json', long)
  expect([said.length, said.at(-1)]).toEqual([5000, '我>"]}\\4999 这是一条消息'])
})

/** A ZIP whose directory entry has a field overwritten. */
function forged(place: number, value: number) {
  const zip = Buffer.from(zipSync({ 'a.txt': strToU8('我：在\n'.repeat(1000)) }))
  // In a ZIP directory entry the flags are at 8 and the unpacked size at 24. Four bytes are
  // written, so a value at 8 also sets the compression method after the flags to 0. The text
  // unpacks to 10,000 bytes, which makes a stated size of 10 false.
  zip.writeUInt32LE(value, zip.indexOf('PK\x01\x02') + place)
  return zip
}

// The sizes pass one limit before another can answer. In crowded.json each {} counts as two
// values, so 3,000,000 is passed at item 1,500,001, before the 2,000,000 steps that would give a
// different reason. The rows of wide.csv have 2001 cells against 1000 allowed.
test.each([
  ['empty.txt', '', '文件是空的'],
  ['cut.json', long.slice(0, -40), '文件不完整'],
  ['wide.csv', `name,text\n${',,'.repeat(1000)}`, '太多'],
  ['cut.csv', 'name,text\n林夏,"在', '文件不完整'],
  ['cut.zip', forged(8, 0).subarray(0, 60), '文件不完整'],
  ['wide.html', `<p ${Array.from({ length: 2000 }, (_, n) => `a${n}`).join(' ')}>`, '结构太复杂'],
  ['deep.json', '['.repeat(500_000), '结构太复杂'],
  ['unknown.txt', hex('0001fe9a0304'), '认不出'],
  ['locked.zip', forged(8, 1), '已加密'],
  ['bomb.zip', forged(24, 2 ** 31), '太大'],
  ['lying.zip', forged(24, 10), '已损坏'],
  ['crowded.zip', zipSync({ 'a.txt': strToU8('a:b\n'.repeat(600_000)) }), '消息太多'],
  ['crowded.json', `[${'{},'.repeat(3_100_000)}{}]`, '消息太多'],
  ['escape.zip', zipSync({ '../a.txt': strToU8('我：在') }), '不安全'],
  ['../a.txt', '我：在', '不安全'],
])('%s is refused in clear words', async (name, content, reason) => {
  // A string given to toThrow need only be part of the message, so a few telling words are enough.
  await expect(read(name, content)).rejects.toThrow(reason)
})
