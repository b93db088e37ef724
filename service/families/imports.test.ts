/*
 * Sends small files through the upload route of a test service and checks how their bytes are read
 * or why they are refused.
 */
import { expect, test } from 'vitest'
import { testService } from '../testService.ts'

const bytes = (hex: string) => Uint8Array.from(Buffer.from(hex, 'hex'))

// The UTF-8 case also checks that the byte order mark goes and that CRLF becomes a plain line
// feed.
test.each([
  ['UTF-8', new TextEncoder().encode('\ufeff林夏：在吗\r\n我：在'), '林夏：在吗\n我：在'],
  ['GB 18030', bytes('c4e3bac3'), '你好'],
  ['UTF-16', bytes('fffe604f7d59'), '你好'],
])('a chat in %s is read', async (_encoding, content, expected) => {
  const { logIn, ask } = testService()
  const body = new FormData()
  body.append('file', new File([content], 'chat.txt'))
  const response = await ask('/api/import/upload', { method: 'POST', headers: logIn().headers, body })
  expect(await response.json()).toMatchObject({ status: 'ok', parsed_text: expected, need_analyze: true })
})

// Both files are named `chat.txt` as well, so only their content can lead to the refusal.
test.each([
  ['a picture', bytes('89504e470d0a1a0a0000000d'), '只能导入文本格式的聊天记录'],
  ['an empty file', bytes(''), '文件里没有聊天记录'],
])('%s is refused', async (_what, content, error) => {
  const { logIn, ask } = testService()
  const body = new FormData()
  body.append('file', new File([content], 'chat.txt'))
  const response = await ask('/api/import/upload', { method: 'POST', headers: logIn().headers, body })
  expect(await response.json()).toEqual({ error })
})
