import { isDefaultModel } from '../../../contract/account/defaultModel.ts'
import type { AppSettings, ModelEntry } from '../../../contract/account/settings.ts'
import { fieldsOf } from '../../../contract/fields.ts'
import { decrypt, encrypt } from '../keyFile.ts'
import type { Store } from '../store.ts'

const fresh: AppSettings = { first_launch: true, models: [], active_model_id: '' }

/** The JSON of a record with each model's `api_key` replaced by what `change` makes of it. */
function withKeys(json: string, change: (key: unknown) => unknown) {
  const record = JSON.parse(json)
  for (const entry of [record.models, record.vision_model, record.wan_model].flat()) {
    const model = fieldsOf(entry)
    if (model?.api_key) model.api_key = change(model.api_key)
  }
  return JSON.stringify(record)
}

/**
 * The settings records. A model key is stored as `{ encrypted }` and read in the clear: families/settings/ masks it
 * before anything goes to a client.
 */
export function appSettings(store: Store) {
  const { db } = store
  const find = db.prepare('select record from app_settings where account_id = ?')
  const write = db.prepare('insert or replace into app_settings values (?, ?)')
  const all = db.prepare('select account_id, record from app_settings')

  const withEncryptedKeys = (json: string) =>
    withKeys(json, (key) => (typeof key === 'string' ? { encrypted: encrypt(store.keyFile, key) } : key))

  /** A key that can't be decrypted counts as not set. */
  const withClearKeys = (json: string) =>
    withKeys(json, (key) =>
      typeof key === 'string' ? key : (decrypt(store.keyFile, String(fieldsOf(key)?.encrypted)) ?? ''),
    )

  const read = (account: number): AppSettings => {
    const row = find.get(account) as { record: string } | undefined
    return row ? JSON.parse(withClearKeys(row.record)) : { ...fresh }
  }

  return {
    read,
    write: (account: number, record: AppSettings) =>
      void write.run(account, withEncryptedKeys(JSON.stringify(record))),
    /** For the cloud backup, which has its own encryption and must open where the key file is another. */
    withClearKeys,
    withEncryptedKeys,
    /** At the start: earlier versions stored the keys in the clear. */
    encryptClearKeys() {
      const changed = store.transaction(() => {
        let count = 0
        for (const { account_id, record } of all.all() as { account_id: number; record: string }[]) {
          const encrypted = withEncryptedKeys(record)
          if (encrypted === record) continue
          write.run(account_id, encrypted)
          count++
        }
        return count
      })
      if (changed > 0) store.rebuild()
      // At every start, since the log may also hold a key that was removed before
      store.emptyLog()
    },
    /** The chat model in use; undefined while none is configured. The default model counts only once it has a key. */
    activeModel(account: number): ModelEntry | undefined {
      const { models = [], active_model_id } = read(account)
      const configured = models.filter((model) => model.api_key || !isDefaultModel(model))
      const model = configured.find(({ id }) => id === active_model_id) ?? configured[0]
      return model?.base_url && model.model_id ? model : undefined
    },
  }
}
