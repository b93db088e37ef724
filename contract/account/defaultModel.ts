import type { ModelEntry } from './settings.ts'

/** The chat model that the developer console offers before any is configured. It only lacks its key. */
export const defaultModelEntry: ModelEntry = {
  id: 'model-sensenova-default',
  name: '商汤 DeepSeek-V4-Flash',
  provider: 'sensenova',
  model_id: 'deepseek-v4-flash',
  api_key: '',
  base_url: 'https://token.sensenova.cn/v1',
  context_length: 128000,
  max_output: 16000,
  temperature: 0.7,
}

export const isDefaultModel = ({ base_url, model_id }: ModelEntry) =>
  base_url === defaultModelEntry.base_url && model_id === defaultModelEntry.model_id
