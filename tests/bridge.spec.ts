/*
 * Calls the AndroidBridge that the page has in a plain browser, for the position, a download and a
 * notification. The calls are strings evaluated in the page, so the global needs no type here.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from './support/support.ts'

test('a browser tells its position once it has been asked for it', async ({ page, context }) => {
  await context.grantPermissions(['geolocation'])
  await context.setGeolocation({ latitude: 30.25, longitude: 120.16 })
  await page.goto('/')
  const position = () => page.evaluate('JSON.parse(AndroidBridge.getLocation())')
  // The context has already granted the permission, yet the bridge gives no position until the
  // page has asked through it.
  expect(await position()).toEqual({ available: false, reason: 'permission' })
  // The callback is set before the request, so that a quick answer cannot be missed.
  await page.evaluate(`new Promise((granted) => {
    window.__onLocationPermission = granted
    AndroidBridge.requestLocationPermission()
  })`)
  expect(await position()).toEqual({ available: true, lat: 30.25, lng: 120.16 })
})

test("a browser downloads a file of the user's under the given name", async ({ page, newUser }) => {
  await newUser(page)
  await page.goto('/')
  // Waiting starts before the call, or the event could pass unseen.
  const started = page.waitForEvent('download')
  await page.evaluate(`AndroidBridge.downloadFile('/api/skills', '角色.json')`)
  const download = await started
  expect(download.suggestedFilename()).toBe('角色.json')
  expect(JSON.parse(await readFile(await download.path(), 'utf8'))[0]).toHaveProperty('slug')
})

test('a browser offers notifications only while it may show them', async ({ page }) => {
  await page.addInitScript(`Notification = class {
    static permission = 'default'
    constructor(title) { window.shown = title }
  }`)
  await page.goto('/')
  expect(await page.evaluate('typeof AndroidBridge.showTestNotification')).toBe('undefined')
  // The method appears without a reload, so the bridge follows the current permission and not the
  // one at load time.
  await page.evaluate(`Notification.permission = 'granted'; AndroidBridge.showTestNotification()`)
  expect(await page.evaluate('window.shown')).toBe('vu')
})
