/*
 * Checks that speech is limited in length and cached, and that a refusal becomes an error with a
 * readable text.
 */
import { expect, test } from 'vitest'
import { fakeService, refused } from '../../testing/fakeService.ts'
import { speechOf } from './lineSpeech.ts'

const SPEAK = 'POST /api/mimo-tts/speak'
const voice = { id: 'v', name: '', source: 'clone' }

test('a long line is cut, and spoken by the service only once', async () => {
  const service = fakeService({ [SPEAK]: () => new Response('ID3 sound') })
  // Both lines have 121 characters and differ only in the last, which the cut removes. They share
  // a cache key, so the second needs no request.
  for (const ending of ['一', '二']) await speechOf('啊'.repeat(120) + ending, voice)
  expect(service.bodies(SPEAK)).toMatchObject([{ text: '啊'.repeat(120) }])
})

test.each([
  [{ error: '音色不存在' }, '音色不存在'],
  [{}, '合成失败，请稍后重试'],
])('the refusal %j is no sound', async (reply, text) => {
  fakeService({ [SPEAK]: () => refused(400, reply) })
  await expect(speechOf('你好', voice)).rejects.toThrow(text)
})
