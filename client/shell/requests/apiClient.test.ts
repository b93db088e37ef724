/*
 * Checks what the calls of `apiClient` send, without a network. `sentBy` swaps `fetch` for a mock,
 * runs one call and returns its method, address, body and headers. The table compares plain
 * requests with what is expected, and the tests after it cover the form upload and the login
 * header.
 */
import { expect, test, vi } from 'vitest'
import { logIn } from '../testLogin.ts'
import { apiClient } from './apiClient.ts'

/** What a call sends. */
async function sentBy(call: () => Promise<unknown>) {
  const send = vi.fn<(url: string, init: RequestInit) => Promise<Response>>(async () => new Response('{}'))
  vi.stubGlobal('fetch', send)
  await call()
  const [url, { method, body, headers }] = send.mock.calls[0] ?? ['', {}]
  // JSON is parsed back, so that bodies are compared by content and not by the order of their
  // fields. A form, or no body, passes through.
  const sent = typeof body === 'string' ? JSON.parse(body) : body
  return { request: `${method} ${url}`, body: sent, headers: new Headers(headers) }
}

test.each([
  { call: () => apiClient.getChatHistory('ann'), request: 'GET /api/chat/ann/history' },
  {
    // An empty `before` is left out of the address and doesn't go as `before=`.
    call: () => apiClient.getChatHistory('ann', { limit: 40, before: '' }),
    request: 'GET /api/chat/ann/history?limit=40',
  },
  { call: () => apiClient.plazaList(), request: 'GET /api/server/plaza/list?' },
  {
    call: () => apiClient.plazaList({ q: '猫 & 狗' }),
    request: 'GET /api/server/plaza/list?q=%E7%8C%AB+%26+%E7%8B%97',
  },
  {
    call: () => apiClient.speakText('ann', '你好', ''),
    request: 'POST /api/chat/ann/tts',
    body: { text: '你好' },
  },
  { call: () => apiClient.deleteSkill('a/../b?c'), request: 'DELETE /api/skills/a%2F..%2Fb%3Fc' },
  { call: () => apiClient.plazaLike('7'), request: 'POST /api/server/plaza/like/7' },
  {
    call: () => apiClient.updateSkill('ann', { slug: 'ann', name: '安' }),
    request: 'PUT /api/skills/ann',
    body: { slug: 'ann', name: '安' },
  },
])('$request', async ({ call, request, body }) => {
  // In a row without `body` the expected value is `undefined`, so such a call must send no body.
  expect(await sentBy(call)).toMatchObject({ request, body })
})

test('a file goes as a form that names its own content type', async () => {
  const file = new File(['RIFF'], 'own.wav')
  const { body, headers } = await sentBy(() => apiClient.mimoUpload(file, 'voice.wav'))
  expect((body as FormData).get('file')).toMatchObject({ name: 'voice.wav' })
  // The browser writes this header itself, with the boundary that separates the parts of the form.
  // A type set beforehand would lack it, and the form couldn't be read.
  expect(headers.get('content-type')).toBeNull()
})

test('the identity check names the login, if there is one', async () => {
  // The same function is called before and after the login: its headers are built at each call and
  // not once at import.
  expect((await sentBy(apiClient.realnameStatus)).headers.get('authorization')).toBeNull()
  const token = logIn()
  expect((await sentBy(apiClient.realnameStatus)).headers.get('authorization')).toBe(`Bearer ${token}`)
})
