/*
 * Checks the persona route with and without a model: what the draft takes from the description,
 * what is charged, and how an answer is fitted to the schema.
 */
import { expect, test } from 'vitest'
import { testPeer } from '../../engines/testPeer.ts'
import { testService } from '../../testService.ts'

const path = '/api/agent/generate-persona'

test('without a model the draft follows the description, for two credits', async () => {
  // Three credits pay for one draft at two credits; the one left is too little for the second
  // request, which must leave it untouched.
  const { browser, logIn } = testService()
  const ask = browser(logIn(3))
  expect(await ask(path, { description: '一个高冷的御姐，名叫林霜，喜欢咖啡' })).toMatchObject({
    status: 'ok',
    credits: 1,
    persona: { name: '林霜', gender: 'female', identity: '高冷的御姐', tags: ['高冷', '外冷内热'] },
  })
  expect(await ask(path, { description: '再来一个' })).toMatchObject({
    status: 403,
    error: '积分不足',
    credits: 1,
  })
})

test('a failed model costs nothing, and a wordy one is fitted to the editor', async () => {
  const { peer, environment } = await testPeer()
  const { browser, logIn } = testService(environment)
  const ask = browser(logIn(10))
  // Each field breaks the expected form in its own way: a gender in Chinese, an identity of 40
  // characters, a setting that is an object, and tags as one text with a repetition.
  const persona = {
    name: '阿岚',
    gender: '女性',
    identity: '灯'.repeat(40),
    setting: { 性格: '安静', 习惯: '守夜' },
    backstory: null,
    tags: '静、静',
  }
  peer.onMessage(/灯塔/, { content: JSON.stringify(persona) })
  peer.nextRequestError(401)
  expect(await ask(path, { description: '守灯塔的人' })).toMatchObject({ status: 502 })
  // Ten credits less one price make 8, so the failed request before was not charged.
  expect(await ask(path, { description: '守灯塔的人' })).toMatchObject({
    credits: 8,
    persona: { gender: 'female', identity: '灯'.repeat(30), setting: '性格：安静\n习惯：守夜', tags: ['静'] },
  })
})
