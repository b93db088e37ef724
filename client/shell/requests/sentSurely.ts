import { Refusal } from './replies.ts'

/**
 * For what the user pays for or lets others read. When no answer comes, `isDone` looks whether the service has done it all
 * the same: else the screen would go on calling it off.
 */
export async function sentSurely(send: Promise<unknown>, isDone: () => Promise<boolean | undefined>) {
  try {
    await send
  } catch (failure) {
    if (failure instanceof Refusal || !(await isDone().catch(() => false))) throw failure
  }
}
