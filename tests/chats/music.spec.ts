/*
 * Checks that music really plays, in the shared listening room and from song cards in three kinds
 * of chat. Both parts take the slider's spoken position as proof of playback, and the cards share
 * one test body that differs only in the address opened.
 */
import type { Page } from '@playwright/test'
import { errorsOf, expect, test } from '../support/support.ts'

const tapOn = (page: Page) => (name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).last().tap()
/**
 * Accepts 00:01 to 00:09. A player that stands at 00:00 does not pass.
 */
const untilHeard = (page: Page) =>
  expect(page.getByRole('slider')).toHaveAttribute('aria-valuetext', /00:0[1-9]/)

test('an imported song plays and seeks, and the character talks about it', async ({ page, newUser }) => {
  const errors = errorsOf(page)
  const tap = tapOn(page)
  await newUser(page)
  await page.goto('/#/listen-together')
  await page.locator('.partner').first().tap()
  await tap('开始一起听')
  await page.getByRole('tab', { name: '本机音乐' }).tap()
  // The second file is no audio, so one import has to report a success and a refusal together.
  await page.locator('input[type=file]').setInputFiles(['client/public/tunes/late-train.mp3', 'package.json'])
  await expect(page.getByText('已导入 1 首，不是支持的音频格式')).toBeVisible()
  await tap(/late-train/)
  await untilHeard(page)
  // A tap lands in the middle of the slider. The expected 15 to 19 seconds are the middle of a
  // tune somewhat over half a minute long.
  await page.getByRole('slider').tap()
  await expect(page.getByRole('slider')).toHaveAttribute('aria-valuetext', /00:1[5-9]/)

  await tap('聊天')
  await tap('这首怎么样？')
  await expect(page.locator('.chat-line:not(.is-mine) .words')).toContainText('late-train')
  await tap('收起')
  await tap('返回')
  await tap('换角色')
  await expect(page.getByRole('button', { name: /上次一起听/ })).toContainText('1 首')
  await tap('返回')
  await expect(page).not.toHaveURL(/listen-together/)
  // Messages that contain 400 are tolerated here; anything else fails the test.
  expect(errors.filter((error) => !error.includes('400'))).toEqual([])
})

for (const [kind, address] of [
  ['character', '/#/chat/阿舟'],
  ['private', '/#/private-chat?aid=a1700000000002&noGreet=1'],
  ['group', '/#/agent?tab=groupchat&group=g1'],
] as const) {
  test(`a song card of the ${kind} chat plays`, async ({ page, newUser }) => {
    test.slow()
    const group = { id: 'g1', name: '晚饭后', memberIds: ['a1700000000002'], messages: [] }
    // The address with `group=g1` needs a stored group of that id, whose one member is the agent
    // of the private chat above.
    await newUser(page, { storage: { wx_zq_groups: JSON.stringify([group]) } })
    await page.goto(address)
    await page.getByRole('textbox').last().fill('给我推荐一首歌')
    await tapOn(page)('发送')
    await page.locator('button.music').last().tap()
    await untilHeard(page)
  })
}
