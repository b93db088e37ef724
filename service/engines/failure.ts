/** A failure of an engine, in words meant for the user. A route that lets it through answers 502 with them. */
export class ModelFailure extends Error {
  override name = 'ModelFailure'
}

/** For `.catch`, where the feature goes on without the engine's answer. Faults of our own still throw. */
export function ignoreModelFailure(failure: unknown): undefined {
  if (!(failure instanceof ModelFailure)) throw failure
}
