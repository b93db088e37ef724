/*
 * Plays two accounts on one device, and several tabs of one account, against the running client.
 * The switching tests write records straight into localStorage, take a snapshot of them and of the
 * spoken replies, and compare snapshots after logging out and in. A snapshot must vanish for the
 * other account and come back unchanged for its owner, even when the change fails between clearing
 * the texts and clearing the databases. The last test follows which tab is in charge while a draft
 * waits in the older one.
 */
import type { Page } from '@playwright/test'
import type { Router } from 'vue-router'
import { spokenReplies } from '../support/spokenReplies.ts'
import { expect, test } from '../support/support.ts'

/**
 * Goes by the client's own router, which it offers on window, and resolves once the push has
 * settled.
 */
const open = (page: Page, path: string) =>
  page.evaluate(async (to) => {
    const { __rerevRouter: router } = window as unknown as { __rerevRouter: Router }
    await router.push(to)
  }, path)

/**
 * Ends only when the login form stands there, so that a caller can fill it in at once.
 */
async function logOut(page: Page) {
  await open(page, '/settings-hub')
  await page.getByRole('button', { name: '退出登录' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.getByRole('tab', { name: '密码登录' })).toBeVisible()
}

/**
 * Sends the form without waiting for an outcome, which lets the test of a failing change look for
 * the error instead of the app.
 */
async function enterLogin(page: Page, { phone, password }: { phone: string; password: string }) {
  await page.getByLabel('手机号').fill(phone)
  await page.getByLabel('密码', { exact: true }).fill(password)
  await page.getByLabel(/^已(阅读并)?同意$/).check({ force: true })
  await page.getByLabel('密码', { exact: true }).press('Enter')
}

async function logIn(page: Page, user: { phone: string; password: string }) {
  await enterLogin(page, user)
  await expect(page.locator('.app-root')).toBeVisible()
}

/** What a person leaves on the device in a month, by key. */
const made = {
  rerev_private_chat_a1700000000002: JSON.stringify([
    { role: 'user', content: '只告诉你一个人', ts: 1.7e12 },
  ]),
  wx_zq_groups: JSON.stringify([{ id: 'g1', name: '深夜食堂', members: [], messages: [] }]),
  plaza_trial_msgs_v1_r1: JSON.stringify({ ts: Date.now(), msgs: [{ role: 'me', text: '试聊' }] }),
  plaza_my_tokens: JSON.stringify({ r1: 'secret' }),
  rerev_my_voices: JSON.stringify({ slots: [{ id: 'v1', name: '外婆' }], unlocked: 2 }),
  rerev_auto_read_agents: JSON.stringify({ a1700000000002: true }),
  rerev_note_v1: '给妈妈打电话',
  theme_chatBgImage: '"linear-gradient(red, blue)"',
}

/**
 * A record that is gone reads as null and keeps its key, so two snapshots can be compared as a
 * whole.
 */
const kept = async (page: Page) => ({
  spoken: await spokenReplies(page),
  texts: await page.evaluate(
    (keys) => Object.fromEntries(keys.map((key) => [key, localStorage.getItem(key)])),
    Object.keys(made),
  ),
})

test('the next account sees nothing of the previous one, who finds everything again', async ({
  page,
  newUser,
}) => {
  const guest = await newUser(page)
  // The account made last is the one logged in when the page opens, hence the guest first.
  const owner = await newUser(page)
  await page.goto('/')
  await expect(page.locator('.app-root')).toBeVisible()
  await spokenReplies(page, '|外婆|晚安')
  await page.evaluate((records) => {
    for (const [key, text] of Object.entries(records)) localStorage.setItem(key, text)
  }, made)
  // The records were written behind the running client's back; the reload makes it start with
  // them.
  await page.reload()
  await open(page, '/private-chat?aid=a1700000000002&noGreet=1')
  await expect(page.getByText('只告诉你一个人')).toBeVisible()
  // A draft that was never sent is private too: the guest has to find this box empty.
  await page.getByRole('textbox').fill('还没发出去的话')
  const before = await kept(page)
  expect(before.spoken).toEqual(['|外婆|晚安'])

  await logOut(page)
  await logIn(page, guest)
  await page.getByRole('button', { name: '我已年满 18 周岁' }).click() // Everybody answers for themselves
  await open(page, '/me')
  await expect(page.getByRole('heading', { name: guest.nickname })).toBeVisible()
  // Back over the pages that the owner had open: the history must not bring the owner's phone
  // number onto the guest's screen.
  for (const _screen of ['home', 'the owner’s settings']) await page.goBack()
  await expect(page).toHaveURL(/#\/$/)
  await expect(page.getByText(owner.phone)).toHaveCount(0)
  const foreign = await kept(page)
  expect(foreign.spoken).toEqual([])
  // One piece of each record's text, such as "red" from the chat background and "true" from the
  // characters read aloud. None of the pieces occurs in the keys, which stay in the snapshot even
  // when their values are null.
  expect(JSON.stringify(foreign)).not.toMatch(/只告诉你|深夜食堂|试聊|secret|外婆|妈妈|red|true/)
  await open(page, '/private-chat?aid=a1700000000002&noGreet=1')
  await expect(page.getByText('和 苏晚 说说话吧')).toBeVisible()
  await expect(page.getByRole('textbox')).toHaveValue('')
  await page.getByRole('button', { name: '暂不授权' }).click()
  // The same key as the owner's note. The owner must get the old text back below, and the guest
  // this one, so neither may overwrite the other.
  await page.evaluate(() => localStorage.setItem('rerev_note_v1', '客人的便签'))

  await logOut(page)
  await logIn(page, owner)
  expect(await kept(page)).toEqual(before)
  await open(page, '/private-chat?aid=a1700000000002&noGreet=1')
  await expect(page.getByText('只告诉你一个人')).toBeVisible()

  await logOut(page)
  await logIn(page, guest)
  expect((await kept(page)).texts.rerev_note_v1).toBe('客人的便签')
})

test('a change of account that breaks off half-way loses nothing', async ({ page, newUser }) => {
  const guest = await newUser(page)
  const owner = await newUser(page)
  // The former account's texts are cleared by the time that the databases are
  await page.addInitScript(() => {
    // An init script runs before the page's own scripts at each load. The flag lies in
    // sessionStorage, which outlasts a reload of the tab, so clearing a database fails from the
    // next load on for as long as it is set.
    if (!sessionStorage.getItem('broken')) return
    IDBObjectStore.prototype.clear = () => {
      throw new DOMException('The disk is full', 'QuotaExceededError')
    }
  })
  await page.goto('/')
  await expect(page.locator('.app-root')).toBeVisible()
  await page.evaluate((records) => {
    for (const [key, text] of Object.entries(records)) localStorage.setItem(key, text)
  }, made)
  const before = await kept(page)
  await logOut(page)

  await page.evaluate(() => sessionStorage.setItem('broken', '1'))
  await enterLogin(page, guest)
  await expect(page.getByText('没能换到这个账号，请检查存储空间后重新登录')).toBeVisible()
  // Null proves that the change had begun: the texts were already cleared when the databases
  // failed. The owner's login below must bring them back nevertheless.
  expect((await kept(page)).texts.rerev_note_v1).toBeNull()
  await page.evaluate(() => sessionStorage.removeItem('broken'))
  await logIn(page, owner)
  expect(await kept(page)).toEqual(before)
})

test('only the newest tab works, and an older one takes over on a tap', async ({
  page,
  newUser,
  context,
}) => {
  await newUser(page)
  await page.goto('/#/private-chat?aid=a1700000000002&noGreet=1')
  await expect(page.getByText('和 苏晚 说说话吧')).toBeVisible()
  // Unsent text, to show that the older tab keeps its state while the newer one is in charge.
  await page.getByPlaceholder('说点什么...').fill('还没说完')
  const second = await context.newPage()
  await second.goto('/')
  await expect(second.locator('.app-root')).toBeVisible()
  await expect(page.getByText('已在新的页面中打开')).toBeVisible()

  await page.getByRole('button', { name: '在这里继续' }).click()
  await expect(page.getByPlaceholder('说点什么...')).toHaveValue('还没说完')
  // The roles are swapped: now the second tab offers to take over.
  await expect(second.getByRole('button', { name: '在这里继续' })).toBeVisible()

  const policy = await context.newPage()
  await policy.goto('/privacy-policy.html')
  // Gives the policy page time to do whatever it does at its start. Checked sooner, the chat could
  // still be showing just because nothing had happened yet. A policy opened beside the app must
  // not put the app's tab to rest.
  await policy.waitForLoadState('networkidle')
  await expect(page.getByText('和 苏晚 说说话吧')).toBeVisible()
})
