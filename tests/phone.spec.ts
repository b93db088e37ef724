/*
 * Puts a service behind an https proxy with a host name and uses it from the browser: login,
 * binding a messenger, one chat. The browser resolves the name to this machine, where the proxy
 * passes requests on over plain http. Each side needs the other's address, so the proxy starts
 * first and looks up its target at each request; the service then gets the proxy's address as
 * PUBLIC_URL, and `target` is filled in before any page opens.
 */
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { request } from 'node:http'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { fileURLToPath } from 'node:url'
import { findChromium } from '../tools/ready.mjs'
import { beginWechatBinding, scanCode } from './support/channelSteps.ts'
import { FIRST_USER, skipFirstRun } from './support/login.mjs'
import { startService } from './support/service.mjs'
import { errorsOf, expect, test } from './support/support.ts'

const HOST = 'vu.test'

test.use({
  ignoreHTTPSErrors: true,
  launchOptions: {
    executablePath: findChromium(),
    args: [`--host-resolver-rules=MAP ${HOST} 127.0.0.1`],
  },
})

/** An https proxy for the host name, which passes requests on to `target()`. */
async function startProxy(target: () => string) {
  const pem = readFileSync(fileURLToPath(new URL('./support/vu.test.pem', import.meta.url)))
  const proxy = createServer({ key: pem, cert: pem }, (asked, answer) => {
    const { method, headers, url = '/' } = asked
    // The headers go on unchanged, so the service sees the host name that the browser asked for,
    // not its own address.
    const passed = request(new URL(url, target()), { method, headers }, (reply) => {
      answer.writeHead(reply.statusCode ?? 502, reply.headers)
      reply.pipe(answer)
    })
    // Either side that breaks off ends the other: the browser isn't left waiting for a failed
    // service, nor the service writing to a page that has gone.
    passed.on('error', () => answer.destroy())
    answer.on('close', () => passed.destroy())
    asked.pipe(passed)
  }).listen(0, '127.0.0.1')
  // Port 0 asks the system for a free one, which is known only once the proxy listens.
  await once(proxy, 'listening')
  return {
    address: `https://${HOST}:${(proxy.address() as AddressInfo).port}`,
    stop: () => {
      // close() alone would wait for connections that the browser keeps open.
      proxy.closeAllConnections()
      proxy.close()
    },
  }
}

test('under a host name behind an https proxy one logs in, is answered and connects a messenger', async ({
  browser,
  dataFolder,
}) => {
  test.slow()
  let target = ''
  const proxy = await startProxy(() => target)
  const service = await startService({
    DATA_DIR: `${dataFolder}/behind-proxy`,
    PUBLIC_URL: proxy.address,
    REPLY_PACE: '0.1',
  })
  target = service.address
  const context = await browser.newContext({ baseURL: proxy.address })
  await skipFirstRun(context)
  const page = await context.newPage()
  const errors = errorsOf(page)

  await page.goto('/')
  await page.getByLabel('手机号').fill(FIRST_USER.phone)
  await page.getByLabel('密码', { exact: true }).fill(FIRST_USER.password)
  await page.getByLabel(/^已(阅读并)?同意$/).check({ force: true })
  await page.getByLabel('密码', { exact: true }).press('Enter')
  await expect(page.getByText('最近聊天角色')).toBeVisible()
  // The service itself is spoken to over http, yet the cookie must be marked secure, since the
  // browser is on https.
  expect(await context.cookies()).toContainEqual(
    expect.objectContaining({ name: 'rerev_login', secure: true }),
  )

  await beginWechatBinding(page)
  const code = await scanCode(page)
  // The code has to lead to the public address, as another device couldn't use the service's own.
  expect(code).toContain(`${proxy.address}/`)
  // A context of its own shares no cookies with the first, so it confirms as a different device
  // would.
  const other = await (await browser.newContext()).newPage()
  await other.goto(code)
  await other.getByRole('button', { name: '确认绑定' }).click()
  await expect(page.getByRole('dialog', { name: '微信接入成功' })).toBeVisible()

  // Names the agent to talk to before the private chat opens. The hash change that follows stays
  // in the same tab, which keeps its sessionStorage.
  await page.evaluate(() =>
    sessionStorage.setItem('pc_agent', JSON.stringify({ id: 'a1700000000002', name: '苏晚' })),
  )
  await page.goto('/#/private-chat')
  await page.getByPlaceholder('说点什么...').fill('今天去看海了')
  await page.getByRole('button', { name: '发送', exact: true }).click()
  await expect(page.getByText('本回答由 AI 生成')).toBeVisible()

  expect(errors).toEqual([])
  await service.stop()
  proxy.stop()
})
