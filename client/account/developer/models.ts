/*
 * Supplies the fixed choices and starting values for the model cards: providers, what each preset
 * fills in, and a blank entry.
 */
import { defaultModelEntry } from '../../../contract/account/defaultModel.ts'
import { type ModelEntry, storedKeyMark } from '../../../contract/account/settings.ts'

/** What is needed to call a model. */
export type ModelAccess = Pick<ModelEntry, 'model_id' | 'api_key' | 'base_url'>

export const SENSENOVA_URL = defaultModelEntry.base_url
export const IMAGE_PROVIDER_URL = 'https://dashscope.aliyuncs.com/compatible-mode/v1'

export const providers = [
  { value: 'zhipu', label: '智谱 GLM' },
  { value: 'openai', label: 'OpenAI' },
  { value: 'sensenova', label: '商汤 SenseNova' },
  { value: 'custom', label: '自定义' },
]

/**
 * Partial, because a preset gives only the model's id, name and address and says nothing of the
 * key or the limits. `custom` has no preset, so looking it up gives undefined, which the type
 * doesn't show.
 */
export const providerPresets: Record<string, Partial<ModelEntry>> = {
  zhipu: {
    model_id: 'glm-4-flash',
    name: '智谱 GLM-4-Flash',
    base_url: 'https://open.bigmodel.cn/api/paas/v4',
  },
  openai: { model_id: 'gpt-4o-mini', name: 'OpenAI GPT-4o-mini', base_url: 'https://api.openai.com/v1' },
  sensenova: { model_id: defaultModelEntry.model_id, name: defaultModelEntry.name, base_url: SENSENOVA_URL },
}

/**
 * A function, so that each new card gets an object of its own and an id from the current
 * millisecond.
 */
export const newModelEntry = (): ModelEntry => ({
  id: `model-${Date.now()}`,
  name: '新模型',
  provider: 'custom',
  model_id: '',
  api_key: '',
  base_url: '',
  context_length: 128000,
  max_output: 16000,
  temperature: 0.7,
})

export const hasStoredKey = ({ api_key }: ModelAccess) => api_key === storedKeyMark
