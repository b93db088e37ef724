import { expect, test } from 'vitest'
import { seedCharacters } from '../../seeds/characters.ts'
import { testService } from '../../testService.ts'

test('x', async () => {
  const s = testService()
  const { account, headers } = s.logIn()
  seedCharacters(s.service, account, { history: false })
  const post = (path: string, body: unknown) =>
    s.ask(path, {
      method: 'POST',
      headers: { ...headers, 'content-type': 'application/json' },
      body: JSON.stringify(body),
    })
  console.log(await (await s.ask('/api/skills', { headers })).json())
  console.log(await (await post('/api/chat/gu/send', {})).json())
  console.log(
    await (
      await post(`/api/chat/${encodeURIComponent('顾砚')}/send`, { message: '你好', client_msg_id: 'cv-1' })
    ).json(),
  )
  console.log(await (await s.ask(`/api/chat/${encodeURIComponent('顾砚')}/history`, { headers })).json())
})
