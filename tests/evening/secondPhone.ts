// The steps on a phone that knows the account only from its backup.
import { expect } from '@playwright/test'
import * as first from './firstPhone.ts'
import type { Phone } from './phone.ts'
import { names, user, words } from './story.ts'

/**
 * The account's data comes back in the course of a page reload, so this step is over only after
 * that load and after the location question that follows it.
 */
export async function restore(phone: Phone) {
  await phone.confirm('发现云端备份')
  // The wait begins before the password is confirmed, since a load that fired earlier would be
  // missed.
  const reloaded = phone.page.waitForEvent('load', { timeout: 40_000 })
  await phone.confirm('输入备份密码/恢复码', user.backupPassword)
  await reloaded
  await first.declineLocation(phone)
}

export async function findProfile(phone: Phone) {
  await phone.waitForProfileForm()
  await first.openFromDock(phone, '我的')
  await expect(phone.page.getByRole('heading', { name: user.nickname })).toBeVisible()
  // toBeHidden also passes for a dialog that has yet to come, so this check counts only after
  // waitForProfileForm and the nickname.
  await expect(phone.dialog('完善你的资料')).toBeHidden()
}

/**
 * Opens no page itself: the caller must already be where the balance shows. Ends on the home
 * screen.
 */
export async function findBalance(phone: Phone, balance: string) {
  await expect(first.balanceOf(phone)).toHaveText(balance)
  await phone.sees('连续签到 1 天')
  await phone.backTo('/')
}

/**
 * Each chat is left for /characters, where the next openChatWith starts, and the last one for the
 * home screen too. Words from the call are expected only with `hasModel`.
 */
export async function findChats(phone: Phone, hasModel: boolean) {
  const { page, backTo, isAt, dialog, backCloses } = phone
  const log = page.getByRole('log')
  await first.openRoleList(phone)

  await first.openChatWith(phone, names.official)
  await isAt('/chat/zoririduv') // They have met already
  await backCloses(dialog('新手引导'))
  await expect(log).toContainText(words.toOfficial)
  if (hasModel) await expect(log).toContainText(words.inCall)
  await backTo('/characters')

  await first.openChatWith(phone, names.imported)
  await isAt(`/chat/${names.imported}`)
  await backTo('/characters')

  await first.openChatWith(phone, names.agent)
  await first.declineLocation(phone)
  await backCloses(dialog('新手引导'))
  await expect(log).toContainText(words.toAgent)
  await backTo('/characters')

  await first.openChatWith(phone, names.role)
  await first.declineLocation(phone)
  await expect(log).toContainText(words.toRole)
  // An image that failed to load still stands in the page, but with a naturalWidth of 0.
  await expect(page.getByRole('img', { name: names.role }).first()).not.toHaveJSProperty('naturalWidth', 0)
  await backTo('/characters')

  await first.openChatWith(phone, names.group)
  await isAt('/agent')
  await expect(log).toContainText(words.inGroup)
  await backTo('/characters', '/')
}

export async function findPostAndGame(phone: Phone) {
  const { tap, sees, dialog, backCloses, backTo } = phone
  await first.openApp(phone, '朋友圈')
  await backCloses(dialog('新手引导'))
  await first.seesOwnPost(phone)
  await backTo('/')

  await first.openTextGames(phone)
  // The entry is found by its progress, so the tap itself proves that one question of twenty and
  // three points were kept.
  await tap(/已问 1\/20 · 已花 3 积分/)
  await sees('线索 1/3 · 占 1 问')
  await backTo('/gamecenter', '/')
}

export async function deleteAccount(phone: Phone) {
  const { page, tap, confirm, dialog, backCloses, backTo } = phone
  await first.openFromDock(phone, '我的')
  await tap(/^设置/)
  await tap(/^隐私与协议/)
  await tap(/^注销账号/)
  // The first visit backs out of the dialog and returns to /me, from where the second one confirms
  // both questions.
  await backCloses(dialog('注销账号'))
  await backTo('/settings-hub', '/me')

  await tap(/^设置/)
  await tap(/^隐私与协议/)
  await tap(/^注销账号/)
  await confirm('注销账号')
  await confirm('最后确认')
  await expect(page.getByRole('tab', { name: '密码登录' })).toBeVisible()
}
