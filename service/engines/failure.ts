/**
 * An engine failure with a message for the user. If a route doesn't catch it, the response is a 502 with that message.
 */
export class ModelFailure extends Error {
  override name = 'ModelFailure'
}

/** The endpoint answered with an error status. */
export class EndpointRefusal extends ModelFailure {
  readonly status: number
  /** The whole answer, in which the refused member may be named. */
  readonly answer: string

  constructor(message: string, { status, answer, told }: { status: number; answer: string; told: string }) {
    super(message, { cause: told && new Error(told) })
    this.status = status
    this.answer = answer
  }
}

/** For `.catch`, where the feature goes on without the engine's answer. Other errors are rethrown. */
export function ignoreModelFailure(failure: unknown): undefined {
  if (!(failure instanceof ModelFailure)) throw failure
}
