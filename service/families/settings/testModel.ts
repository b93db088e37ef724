/*
 * Sends a probe to a model and turns the outcome into a result for the client, with the time it
 * took in milliseconds.
 */
import type { ModelTestResult } from '../../../contract/account/settings.ts'
import { engines, ModelFailure } from '../../engines/engines.ts'
import type { Service } from '../../service.ts'
import type { Endpoint } from '../../settings.ts'

/** Some models think for a minute before their first word. */
const TEST_MS = 90_000

export async function testModel(
  service: Service,
  account: number,
  model: Endpoint,
): Promise<ModelTestResult> {
  const begun = service.now()
  try {
    await engines(service).probe(model, { account, purpose: 'test', timeoutMs: TEST_MS })
    return { success: true, model: model.model_id, latency_ms: service.now() - begun }
  } catch (failure) {
    // Only a failure of the model counts as the trial's answer; any other error goes on to the
    // caller.
    if (failure instanceof ModelFailure) return { success: false, error: failure.message }
    throw failure
  }
}
