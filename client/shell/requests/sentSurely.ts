import { Refusal } from './replies.ts'

/**
 * For switches of what is paid by the day. When no answer comes, `isDone` looks whether the service has done it all the
 * same: else the user would pay for what the screen calls off.
 */
export async function sentSurely(send: Promise<unknown>, isDone: () => Promise<boolean | undefined>) {
  try {
    await send
  } catch (failure) {
    if (failure instanceof Refusal || !(await isDone().catch(() => false))) throw failure
  }
}
