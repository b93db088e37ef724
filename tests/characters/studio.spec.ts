/*
 * Walks one new user through the whole path of a cloned voice. Speech synthesised over the API
 * serves as the uploaded recording, the clone made from it is given to an agent, and that agent's
 * reply is then played in the private chat. The order matters: the chat is opened only once the
 * new voice shows as the current one.
 */
import { errorsOf, expect, test } from '../support/support.ts'

test('a voice cloned from a recording is given to an agent, who then speaks in it', async ({
  page,
  newUser,
  service,
}) => {
  await newUser(page)
  const errors = errorsOf(page)
  const tap = (name: string | RegExp) => page.getByRole('button', { name }).last().click()
  // The audio in this answer becomes the content of `me.wav` below. A request made from the test
  // carries no origin of its own, so the header names the service.
  const spoken = await page.request.post('/api/mimo-tts/speak', {
    headers: { origin: service },
    data: { text: '今天下班以后我想去河边慢慢走一走', source: 'preset', voice_id: '远山' },
  })

  await page.goto('/#/voice-square')
  await expect(page.getByRole('article', { name: '深夜电台' })).toBeVisible()
  await tap('先选一个角色')
  await tap('程远')
  await tap('留下你的声音')
  await page
    .locator('input[type=file]')
    .setInputFiles({ name: 'me.wav', mimeType: 'audio/wav', buffer: await spoken.body() })
  await page.getByLabel('音色名字').fill('河边')
  await tap('生成克隆')
  await page.getByText('我单独同意并授权').click()
  await tap('继续')
  await tap('设为 TA 的声音')
  await expect(page.getByText('当前：河边')).toBeVisible()

  await page.goto('/#/private-chat?aid=a1700000000001&noGreet=1')
  await page.getByPlaceholder('说点什么...').fill('晚上好')
  await tap('发送')
  await expect(page.getByText('本回答由 AI 生成')).toBeVisible()
  await page.locator('.bubble.bot').first().click()
  // The wait begins before the tap, since an answer that came earlier would be missed.
  const speech = page.waitForResponse('**/tts')
  await tap('再听一遍')
  expect((await speech).headers()['x-tts-source']).toBe('voiceclone')
  await expect(page.getByText('正在播报')).toBeVisible()
  expect(errors).toEqual([])
})
