import { createHash } from 'node:crypto'
import { resolve } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { Hono } from 'hono'
import * as v from 'valibot'
import { defaultModelEntry } from '../../../contract/account/defaultModel.ts'
import { type AppSettings, settingsVersion, storedKeyMark } from '../../../contract/account/settings.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { developerGate } from '../../guards/developer.ts'
import { Refusal } from '../../guards/refusal.ts'
import { textUpTo } from '../../guards/schemas.ts'
import type { Service } from '../../service.ts'
import { appSettings } from '../../store/accounts/appSettings.ts'
import { storedKeyFor, withoutKeys, withStoredKeys } from './modelKeys.ts'
import { testModel } from './testModel.ts'

const Text = textUpTo(2000)
const model = { model_id: v.optional(Text), api_key: v.optional(Text), base_url: v.optional(Text) }

/** Only the members that the service itself reads; all others travel through unchanged. */
const Settings = v.pipe(
  v.unknown(),
  v.check((record) => !Array.isArray(record)),
  v.looseObject({
    models: v.optional(v.array(v.looseObject({ ...model, id: Text }))),
    active_model_id: v.optional(Text),
    vision_model: v.optional(v.looseObject(model)),
    wan_model: v.optional(v.looseObject(model)),
  }),
  // A client that posts back an error response would wipe all settings
  v.check((record) => !('error' in record)),
)
const Trial = v.object({ base_url: Text, model_id: Text, api_key: v.optional(Text, '') })

/** They say where conversations are sent, so only the developer console changes them. */
const modelFields = ['models', 'active_model_id', 'vision_model', 'wan_model'] as const

const versionOf = (record: AppSettings) =>
  createHash('sha256').update(JSON.stringify(record)).digest('base64url')

export function settings(service: Service) {
  const records = service.store.use(appSettings)
  const gate = developerGate(service)
  const routes = new Hono<{ Variables: { account: number } }>()
  routes.use('*', loggedIn)

  // The chat offers drawing only when the settings enable it, and the process's picture model serves every account
  const defaults: AppSettings = service.settings.models.picture ? { wan_model: { enabled: true } } : {}
  const shown = (stored: AppSettings) => ({
    ...defaults,
    ...withoutKeys(stored),
    ...(!stored.models?.length && { models: [defaultModelEntry] }),
  })
  routes.get('/', (c) => {
    const record = shown(records.read(c.get('account')))
    return c.json(record, 200, { [settingsVersion]: versionOf(record) })
  })

  routes.post('/', async (c) => {
    const record = await checkedBody(c, Settings, { medium: true })
    const account = c.get('account')
    const stored = records.read(account)
    const before = shown(stored)
    const known = c.req.header(settingsVersion)
    if (known && known !== versionOf(before)) throw new Refusal(412, '设置刚在别处改过，请再试一次')
    if (modelFields.some((field) => field in record && !isDeepStrictEqual(record[field], before[field])))
      gate.assertUnlocked(c)
    // The default model is only a suggestion: posted back unchanged, it isn't stored as the user's choice
    if (!stored.models?.length && isDeepStrictEqual(record.models, before.models)) delete record.models
    // Omitting the models must not remove them
    const { models, active_model_id, vision_model, wan_model } = stored
    records.write(account, {
      models,
      active_model_id,
      vision_model,
      wan_model,
      ...withStoredKeys(record as AppSettings, stored),
    })
    return c.json({ success: true })
  })

  routes.post('/test', gate.developersOnly, async (c) => {
    const trial = await checkedBody(c, Trial)
    const { base_url, model_id } = trial
    const isStored = trial.api_key === storedKeyMark
    const api_key = isStored
      ? storedKeyFor(records.read(c.get('account')), base_url, model_id)
      : trial.api_key
    return c.json(await testModel(service, c.get('account'), { base_url, model_id, api_key }))
  })

  routes.get('/data-path', (c) => c.json({ current: resolve(service.settings.dataFolder) }))
  return routes
}
