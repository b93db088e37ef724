import { Refusal } from './replies.ts'

/**
 * For a write that the user would otherwise do again, or would wrongly take for called off. When no answer comes, `isDone`
 * looks whether the service has done it all the same.
 */
export async function sentSurely(send: Promise<unknown>, isDone: () => Promise<boolean | undefined>) {
  try {
    await send
  } catch (failure) {
    if (failure instanceof Refusal || !(await isDone().catch(() => false))) throw failure
  }
}
