import type { ModelTestResult } from '../../../contract/settings.ts'
import type { Service } from '../../service.ts'
import { askModel } from '../../writer/model.ts'

interface Trial {
  base_url: string
  model_id: string
  api_key: string
}

/** Asks the model for a greeting; the first words of it are enough. */
export async function testModel(service: Service, trial: Trial): Promise<ModelTestResult> {
  if (!/^https?:\/\//i.test(trial.base_url)) {
    return { success: false, error: 'API 地址需要以 http:// 或 https:// 开头' }
  }
  const begun = service.now()
  try {
    const answer = askModel(
      service,
      { id: 'test', name: '', provider: 'custom', ...trial },
      { messages: [{ role: 'user', content: '你好' }], temperature: 0.7, within: 20_000 },
    )
    for await (const _piece of answer) break
    return { success: true, model: trial.model_id, latency_ms: service.now() - begun }
  } catch (failure) {
    return { success: false, error: failure instanceof Error ? failure.message : String(failure) }
  }
}
