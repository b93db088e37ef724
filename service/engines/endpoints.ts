import type { Service } from '../service.ts'
import type { Endpoint, EngineKind } from '../settings.ts'
import { appSettings } from '../store/accounts/appSettings.ts'

/** The account's own model of a kind, else the process's. Address and key always come from the same source. */
export function endpointFor(
  { store, settings }: Service,
  account: number,
  kind: EngineKind,
): Endpoint | undefined {
  const records = store.use(appSettings)
  const ownEntry = (): Partial<Endpoint> | undefined => {
    if (kind === 'text') return records.activeModel(account)
    const { vision_model, wan_model } = records.read(account)
    if (kind === 'vision') return vision_model
    return kind === 'picture' && wan_model?.enabled === true ? wan_model : undefined
  }
  const { base_url, model_id, ...rest } = ownEntry() ?? {}
  return base_url && model_id ? { ...rest, base_url, model_id } : settings.models[kind]
}

/** The start-up log line that says which model writes the replies. It shows neither key nor password. */
export function writerNotice(model: Endpoint | undefined): string {
  if (!model) {
    return 'Replies are written by the built-in writer. For a real model set MODEL_BASE_URL, MODEL_KEY and MODEL_ID (see the README).'
  }
  return `Replies are written by ${model.model_id} at ${new URL(model.base_url).host}.`
}
