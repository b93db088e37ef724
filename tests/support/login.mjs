// How all browser tests and benchmarks log in: by storing a login as an earlier start would have left it.

/** @typedef {import('@playwright/test').BrowserContext} BrowserContext */
/** @typedef {{ phone: string, password: string, nickname?: string }} Account */
/**
 * @typedef {object} LoginOptions
 * @property {boolean} [isFirstRun] Leaves the questions and guides of a first start to come.
 * @property {Record<string, string>} [storage] Further keys of the device's storage.
 */

/** The account that the service is started with. */
export const FIRST_USER = { phone: '13800000000', password: 'paper-and-ink' }

export const DEVELOPER = { account: 'developer', password: 'open-sesame' }

const guidedScreens = [
  'home',
  'private-chat',
  'chat',
  'settings',
  'square',
  'profile',
  'voice-square',
  'moments',
]

/** What a device has stored once the questions and guides of a first start are behind its user. */
const firstRunKeys = () => ({
  hasSeenHomeGuide_v2: '1',
  rerev_age_confirm_v1: JSON.stringify({ adult: true, time: 1 }),
  rerev_consent_log: JSON.stringify([{ item_key: 'location_precise', choice: 'agree' }]),
  ...Object.fromEntries(guidedScreens.map((screen) => [`rerev_pg_done_${screen}`, '1'])),
})

let writes = 0

/**
 * Stores the keys before the next page starts, and only then: else a logout wouldn't outlive a reload.
 * @param {BrowserContext} context @param {Record<string, string>} keys
 */
async function storeOnce(context, keys) {
  await context.addInitScript(
    ({ mark, entries }) => {
      if (!location.protocol.startsWith('http') || window !== window.top || localStorage.getItem(mark)) return
      localStorage.setItem(mark, '1')
      for (const [key, text] of entries) localStorage.setItem(key, text)
    },
    { mark: `test_stored_${++writes}`, entries: Object.entries(keys) },
  )
}

/** The service, not the device, knows whether the profile form is still due. @param {BrowserContext} context @param {string} service */
async function skipProfileGuide(context, service) {
  const settings = await (await context.request.get('/api/settings')).json()
  if (!settings.first_launch) return
  await context.request.post('/api/settings', {
    headers: { origin: new URL(service).origin },
    data: { ...settings, first_launch: false },
  })
}

/** For flows that go through the login page. @param {BrowserContext} context */
export const skipFirstRun = (context) => storeOnce(context, firstRunKeys())

/**
 * The next page that opens finds the login; of several, the last one.
 * @param {BrowserContext} context @param {string} service @param {Account} [account] @param {LoginOptions} [options]
 */
export async function logIn(context, service, account = FIRST_USER, { isFirstRun, storage } = {}) {
  const answer = await context.request.post('/api/server/login', {
    headers: { origin: new URL(service).origin },
    data: { username: account.phone, password: account.password, remember_me: true },
  })
  const { access_token: token, error } = await answer.json()
  if (!token) throw new Error(`The login failed: ${error}`)
  if (!isFirstRun) await skipProfileGuide(context, service)

  const stamped = (/** @type {string} */ data) => JSON.stringify({ data, ts: Date.now() })
  await storeOnce(context, {
    zq_token: stamped(token),
    zq_username: stamped(account.nickname ?? account.phone),
    zq_server_username: stamped(account.phone),
    ...(isFirstRun ? {} : firstRunKeys()),
    ...storage,
  })
}
