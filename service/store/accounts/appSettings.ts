import { isDefaultModel } from '../../../contract/defaultModel.ts'
import type { AppSettings, ModelEntry } from '../../../contract/settings.ts'
import type { Store } from '../store.ts'

const fresh: AppSettings = { first_launch: true, models: [], active_model_id: '' }

/** The settings records, including model keys: families/settings/ masks those before anything goes to a client. */
export function appSettings(store: Store) {
  const { db } = store
  const find = db.prepare('select record from app_settings where account_id = ?')
  const write = db.prepare('insert or replace into app_settings values (?, ?)')

  const read = (account: number): AppSettings => {
    const row = find.get(account) as { record: string } | undefined
    return row ? JSON.parse(row.record) : { ...fresh }
  }

  return {
    read,
    write: (account: number, record: AppSettings) => void write.run(account, JSON.stringify(record)),
    /** The chat model in use; undefined while none is configured. The default model counts only once it has a key. */
    activeModel(account: number): ModelEntry | undefined {
      const { models = [], active_model_id } = read(account)
      const configured = models.filter((model) => model.api_key || !isDefaultModel(model))
      const model = configured.find(({ id }) => id === active_model_id) ?? configured[0]
      return model?.base_url && model.model_id ? model : undefined
    },
  }
}
