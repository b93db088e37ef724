import { type AppSettings, storedKeyMark } from '../../../contract/account/settings.ts'

/** What a client may see: a mark in place of each model key. */
export function withoutKeys(record: AppSettings): AppSettings {
  const hide = <T extends { api_key?: string }>(model: T): T =>
    model.api_key ? { ...model, api_key: storedKeyMark } : model
  const { models, vision_model, wan_model } = record
  return {
    ...record,
    ...(models && { models: models.map(hide) }),
    ...(vision_model && { vision_model: hide(vision_model) }),
    ...(wan_model && { wan_model: hide(wan_model) }),
  }
}

interface KeyedModel {
  api_key?: string
  base_url?: string
}

const addressOf = ({ base_url = '' }: KeyedModel) => base_url.trim().replace(/\/$/, '')

/**
 * What is stored: each mark that came back becomes the key it stands for. A key belongs to its address: whoever
 * changes the address has to enter the key again, or could have it sent to a server of their own.
 */
export function withStoredKeys(record: AppSettings, stored: AppSettings): AppSettings {
  const show = <T extends KeyedModel>(model: T, former: KeyedModel = {}): T => {
    if (model.api_key !== storedKeyMark) return model
    return { ...model, api_key: addressOf(model) === addressOf(former) ? (former.api_key ?? '') : '' }
  }
  const { models, vision_model, wan_model } = record
  return {
    ...record,
    ...(models && {
      models: models.map((model) =>
        show(
          model,
          stored.models?.find(({ id }) => id === model.id),
        ),
      ),
    }),
    ...(vision_model && { vision_model: show(vision_model, stored.vision_model) }),
    ...(wan_model && { wan_model: show(wan_model, stored.wan_model) }),
  }
}

/** A trial names no entry, so the key has to be one that is stored for the same address. */
export function storedKeyFor(stored: AppSettings, baseUrl: string, modelId: string) {
  const known = [...(stored.models ?? []), stored.vision_model, stored.wan_model].filter(
    (model) => model?.api_key && addressOf(model) === addressOf({ base_url: baseUrl }),
  )
  return (known.find((model) => model?.model_id === modelId) ?? known[0])?.api_key ?? ''
}
