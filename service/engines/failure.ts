/**
 * An engine failure with a message for the user. If a route doesn't catch it, the response is a 502 with that message.
 */
export class ModelFailure extends Error {
  override name = 'ModelFailure'
}

/** For `.catch`, where the feature goes on without the engine's answer. Other errors are rethrown. */
export function ignoreModelFailure(failure: unknown): undefined {
  if (!(failure instanceof ModelFailure)) throw failure
}
