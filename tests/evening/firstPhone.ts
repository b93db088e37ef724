// The steps of the evening, up to the backup. Each begins where the one before it ends.
import { expect } from '@playwright/test'
import { lastCode } from '../support/support.ts'
import { PEER_LINE } from './peer.ts'
import type { Phone } from './phone.ts'
import { names, user, words } from './story.ts'

/**
 * Steps take this notice as the sign that an answer has arrived, as its wording isn't known
 * without a model.
 */
const AI_NOTICE = '本回答由 AI 生成'

export async function register({ page, tap, sees, dataFolder, pressBack }: Phone) {
  await page.goto('/')
  await page.getByRole('tab', { name: '注册', exact: true }).tap()
  // False means that the page had nothing to close or leave, so the key is up to the phone.
  expect(await pressBack(), 'the login page lets the phone leave').toBe(false)
  await page.getByLabel('昵称').fill(user.nickname)
  await page.getByLabel('手机号').fill(user.phone)
  await tap('获取验证码')
  await sees('验证码已发送')
  // The code is read from this phone's own data folder, and only after the page has said that it
  // was sent.
  await page.getByLabel('验证码').fill(await lastCode(dataFolder, user.phone))
  await page.getByLabel('设置密码').fill(user.password)
  await page.getByLabel('确认密码').fill(user.password)
  await page.getByRole('checkbox').tap()
  await tap('注 册')
}

export async function answerAgeQuestion(phone: Phone) {
  await expect(phone.dialog('年龄确认')).toBeVisible()
  // True means that the page took the key itself. The next tap needs the question to be still
  // open.
  expect(await phone.pressBack(), 'the question keeps the back key').toBe(true)
  await phone.tap('我已年满 18 周岁')
  await declineLocation(phone)
}

/** Asked at every start and in every private chat, as long as it isn't granted. */
export async function declineLocation({ tap, dialog }: Phone) {
  await tap('暂不授权')
  await expect(dialog('位置信息授权')).toBeHidden()
}

export async function followHomeGuides({ page, followGuide, pressBack }: Phone) {
  // The titles have to be in the order in which the guide shows them, and the guide must be gone
  // after the last.
  await followGuide('昼夜切换', '桌面整理', '添加角色到首页')
  // The second page peeks in, and takes no swipe until then
  await expect.poll(() => page.evaluate('localStorage.hasSeenHomeGuide_v2')).toBe('1')
  expect(await pressBack(), 'the home screen lets the phone leave').toBe(false)
}

export async function fillInProfile({ waitForProfileForm, dialog, tap }: Phone) {
  // Skips the clock ahead by the minute after which the form is offered, so this has to come
  // before anything looks for the form.
  await waitForProfileForm()
  const form = dialog('完善你的资料')
  await expect(form.getByLabel('昵称')).toHaveValue(user.nickname)
  await form.getByLabel('年龄').fill('26')
  await tap('保存', form)
  await expect(form).toBeHidden()
}

export const openRoleList = ({ page }: Phone) => page.getByRole('link', { name: '我的角色' }).tap()

/**
 * The button's name goes on after the character's, so only its beginning is compared. With "晚" the
 * pattern is /^晚 /, which takes "晚 …" but not "苏晚 …".
 */
export const openChatWith = ({ tap }: Phone, name: string) => tap(new RegExp(`^${name} `))

export async function openApp({ page, tap, swipeLeft }: Phone, name: string) {
  const apps = page.getByRole('heading', { name: '应用' })
  await page.getByRole('navigation').getByRole('button', { name: '首页' }).tap()
  // The swipe starts from the first home page, so it waits until that page is fully in view, and
  // the tap waits likewise for the second.
  await expect(page.getByLabel('当前时间')).toBeInViewport({ ratio: 1 })
  await swipeLeft()
  await expect(apps).toBeInViewport({ ratio: 1 })
  await tap(name)
}

/**
 * Searches the navigation bar only, so a button of the same name on the screen isn't taken for it.
 */
export const openFromDock = ({ page, tap }: Phone, name: string) => tap(name, page.getByRole('navigation'))

async function startCreating({ page, tap }: Phone, what: string) {
  await tap('新建角色')
  await page.getByRole('menuitem', { name: what }).tap()
}

/** Writes into the open chat and waits until an answer stands below. */
async function say({ page, tap }: Phone, text: string, hasModel: boolean) {
  await page.getByRole('textbox', { name: '消息' }).fill(text)
  await tap('发送')
  // With a model the log must hold the text, then the peer's line, then the notice, in this order.
  // Without one the middle part is empty, and any answer will do. The flag `s` lets `.*` run
  // across line breaks.
  const answer = hasModel ? PEER_LINE : ''
  await expect(page.getByRole('log')).toContainText(new RegExp(`${text}.*${answer}.*${AI_NOTICE}`, 's'))
}

export async function meetOfficialCharacter(phone: Phone, hasModel: boolean) {
  const { page, tap, isAt, backTo } = phone
  await openRoleList(phone)
  await openChatWith(phone, names.official)
  // Leaving the intro with the back key doesn't count as having seen it: the second visit below
  // has to begin with it again.
  await isAt('/intro/zoririduv')
  await backTo('/characters')

  await openChatWith(phone, names.official)
  await tap('轻触继续')
  await phone.sees('这里是失物招领处')
  await tap('跳过') // The whole scene would take as long as the rest of the evening
  await isAt('/chat/zoririduv')
  await phone.followGuide('三点菜单', '分享对话')
  await expect(page.getByRole('log')).toContainText(AI_NOTICE)
  await say(phone, words.toOfficial, hasModel)
}

export async function call({ page, tap, dialog, button, backCloses, backTo }: Phone, hasModel: boolean) {
  const patiently = expect.configure({ timeout: 40_000 }) // The voice detector has to load and to hear the sentence
  const panel = dialog(names.official)
  await tap('实时语音对话')
  if (hasModel) {
    // Begins to listen before the sentence is heard, because the spoken answer could otherwise
    // arrive before anyone waits for it.
    const speech = page.waitForResponse('**/tts', { timeout: 40_000 })
    await patiently(panel.getByRole('log')).toContainText(words.inCall)
    // Waits for the whole sound and not just for the start of the response, so the call isn't
    // ended while it is still loading.
    await (await speech).finished()
  } else {
    await patiently(page.getByText('还没有配置语音识别模型').first()).toBeVisible()
  }
  await tap('静音') // Else the microphone says its sentence again

  // The back key only puts the panel away. The call goes on, and a button leads back to it.
  await backCloses(panel)
  await tap('回到语音对话')
  await tap('挂断')
  // Neither the panel nor the button back to it may remain, which tells a call that has ended from
  // one that is merely hidden.
  await expect(panel.or(button('回到语音对话'))).toHaveCount(0)
  if (hasModel) await expect(page.getByRole('log')).toContainText(words.inCall)
  await backTo('/characters')
}

export async function makeCharacterFromOldChat(phone: Phone) {
  const { page, tap, isAt, backTo } = phone
  await startCreating(phone, '新建vu')
  await page.getByLabel('角色名称').fill(names.imported)
  await tap('下一步 →')
  // The event has to be awaited before the tap that causes it, and the promise is only resolved
  // afterwards; awaiting it here would block the step forever or until the timeout.
  const picker = page.waitForEvent('filechooser')
  await tap('+ 文件 1')
  await (await picker).setFiles({
    name: 'chat.txt',
    mimeType: 'text/plain',
    buffer: Buffer.from(words.oldChat),
  })
  await tap('下一步 →')
  await tap('✅ 保存并开始聊天')
  await isAt(`/chat/${names.imported}`)
  await expect(page.getByRole('log')).toContainText(AI_NOTICE)
  // Not to the wizard, which is done
  await backTo('/characters')
}

export async function makeAgentAndChat(phone: Phone, hasModel: boolean) {
  const { page, tap, isAt, backTo } = phone
  await startCreating(phone, '新建智能体')
  await expect(page.getByRole('heading', { name: '创建智能体' })).toBeVisible()
  // The first visit only tries the way back. The agent is made on the second.
  await backTo('/characters')

  await startCreating(phone, '新建智能体')
  await page.getByPlaceholder('例如：一个高冷').fill(words.agentWish)
  await tap('智能生成')
  // The same name is expected with and without a model. The peer's record carries it, and the
  // service alone has to arrive at it too.
  await expect(page.getByLabel('角色名称')).toHaveValue(names.agent)
  await tap('创建智能体')
  await isAt('/characters')

  await openChatWith(phone, names.agent)
  // The location question comes up before the guide and has to be answered first.
  await declineLocation(phone)
  await phone.followGuide('快捷面板', '长按消息', '右上角功能')
  await expect(page.getByRole('log')).toContainText(AI_NOTICE)
  await say(phone, words.toAgent, hasModel)
  await backTo('/characters')
}

export async function formGroup(phone: Phone, hasModel: boolean) {
  const { page, tap, dialog, backCloses, backTo } = phone
  await startCreating(phone, '新建群聊')
  await page.getByLabel('群聊名称').fill(names.group)
  await tap('创建')
  await tap('更多')
  await page.getByText('群聊成员').tap()
  // One member at a time: the next is ticked only after the notice stands below the line that
  // tells of the one before.
  for (const name of [names.agent, '苏晚']) {
    await page.getByRole('checkbox', { name }).tap()
    await expect(page.getByRole('log')).toContainText(new RegExp(`${name} 加入了群聊.*${AI_NOTICE}`, 's'))
  }
  await backCloses(dialog('群聊成员'))
  await say(phone, words.inGroup, hasModel)
  await backTo('/agent', '/characters', '/') // First to the list of groups
}

export async function post(phone: Phone) {
  const { page, tap, dialog, backCloses, backTo } = phone
  await openApp(phone, '朋友圈')
  await phone.followGuide('角色朋友圈设置', '谁来过')
  await tap('发一条朋友圈')
  // Tries the back key on an empty post, then opens the form anew for the real one.
  await backCloses(dialog('发朋友圈'))

  await tap('发一条朋友圈')
  await page.getByPlaceholder('这一刻的想法…').fill(words.post)
  const picker = page.waitForEvent('filechooser')
  await tap('图片')
  // The path is relative to the folder in which the tests are started.
  await (await picker).setFiles('client/public/pictures/cat.webp')
  // Posting waits for the picture to be attached, or the post could go out without it.
  await expect(phone.button('移除图片')).toBeVisible()
  await tap('发表')
  await seesOwnPost(phone)
  await backTo('/')
}

export async function seesOwnPost({ page, button }: Phone) {
  // A width of 0 means that the image hasn't loaded or is broken, so a visible frame alone isn't
  // enough. The post is found by its text among the others.
  const picture = button('查看图片 1', page.getByRole('article').filter({ hasText: words.post })).locator(
    'img',
  )
  await expect(picture).not.toHaveJSProperty('naturalWidth', 0)
}

export async function takeRoleFromPlaza(phone: Phone, hasModel: boolean) {
  const { page, tap, dialog, backCloses, backTo } = phone
  await openFromDock(phone, '广场')
  await tap('搜索')
  await page.getByRole('searchbox').fill(names.role)
  await phone.sees('找到 1 个角色')
  await tap(new RegExp(names.role))
  // Closing the profile leaves the search result in place, so the same role can be tapped again.
  await backCloses(dialog('角色档案'))

  await tap(new RegExp(names.role))
  await tap('下载到本地')
  await declineLocation(phone)
  await say(phone, words.toRole, hasModel)
  await backTo('/plaza')
  await expect(page.getByRole('heading', { name: '广场' })).toBeVisible()
  // The plaza lets go only at a second press that follows quickly
  expect(await page.evaluate('[__rerevGoBack(), __rerevGoBack()]')).toEqual([true, true])
  await phone.sees('再按一次返回退出vu')
  await phone.isAt('/')
}

export async function openTextGames(phone: Phone) {
  await openApp(phone, '游戏中心')
  const section = phone.page.locator('section', {
    has: phone.page.getByRole('heading', { name: '文字游戏' }),
  })
  // A section around this one would hold the heading as well. The last match in the document is
  // the innermost.
  await phone.tap('全部 ›', section.last())
}

export async function play(phone: Phone) {
  const { tap, sees, backTo } = phone
  await openTextGames(phone)
  await tap(/^海龟汤 ta/)
  await tap('开始游戏')
  await tap('要条线索')
  await sees('本局已花 3 积分')
  await backTo('/gamecenter', '/')
}

export async function checkIn(phone: Phone) {
  await openFromDock(phone, '活动')
  await phone.followGuide('每日签到', '活动与商店')
  await phone.tap('签到 +10')
  await phone.sees('连续签到 1 天')
  await phone.backTo('/')
}

/**
 * Matches balances from 1,000 to 1,999 only, so "1,003" is found and "987" or "2,003" is not. A
 * step that moves the balance out of this range breaks those that look for it.
 */
export const balanceOf = ({ page }: Phone) => page.getByText(/^1,\d{3}$/)

export async function topUp(phone: Phone) {
  const { page, tap, sees, backTo } = phone
  await openFromDock(phone, '我的')
  await page.getByRole('link', { name: '充值' }).tap()
  // The space before the number keeps out an offer such as "1600 积分".
  await tap(/ 600 积分/)
  const opened = page.waitForEvent('popup')
  await tap(/^支付宝支付/)
  const payPage = await opened
  await payPage.getByRole('button', { name: '支付' }).tap()
  await expect(payPage.getByText('已支付')).toBeVisible()
  await payPage.close()
  // Payment happens in a page of its own, so the balance here is asked for again by hand.
  await tap('刷新积分')
  await sees('已到账')
  await backTo('/me')
}

/** Gives the balance that is left. */
export async function backUp(phone: Phone) {
  const { tap, confirm, sees, backTo } = phone
  // The comma has to go before the number is read: "1,013" becomes 1013, since Number("1,013")
  // would be NaN.
  const before = Number((await balanceOf(phone).innerText()).replace(',', ''))
  await tap(/^备份与恢复/)
  await tap('立即备份')
  // The questions come one after another, and each `confirm` finds its own by title. Only the
  // second needs a text typed in.
  await confirm('积分版手动备份')
  await confirm('设置备份密码', user.backupPassword)
  await confirm('保存恢复码')
  await sees('✅ 备份成功，消耗 10 积分')
  await backTo('/me')
  // Takes off the price of the backup and writes the number as the page does: 1013 - 10 gives
  // "1,003".
  const left = (before - 10).toLocaleString('en')
  await expect(balanceOf(phone)).toHaveText(left)
  await backTo('/')
  return left
}
