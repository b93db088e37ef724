/*
 * Turns a recording into a finished voice: its pitch and pace are measured, shaped into settings
 * for both engines and stored under the job's id. Jobs that fail here and jobs left over from an
 * earlier process end the same way, marked as failed and refunded.
 */
import { voicePrices } from '../../../../contract/money/prices.ts'
import { type Bill, paidWork } from '../../../money/paidWork.ts'
import type { Service } from '../../../service.ts'
import { voices } from '../../../store/characters/voices.ts'
import { traitsOfSample, UnusableSample } from './sample.ts'
import { voiceWith, wordsFor } from './shaping.ts'

export const cloneBill = (name: string): Bill => ({
  price: voicePrices.clone,
  category: 'voice_clone',
  note: `克隆音色「${name}」`,
})

/** Clone jobs. They are paid when ordered; one that fails gives the price back. */
export function cloning(service: Service) {
  const { store } = service
  const stored = store.use(voices)
  const pay = paidWork(service)

  const fail = (id: string, reason: string) =>
    store.transaction(() => {
      // Refunds only when `stored.fail` hands back a voice. The transaction keeps the mark and the
      // refund together, so neither can stand without the other.
      const failed = stored.fail(id, reason)
      if (failed) pay.refund(failed.account_id, cloneBill(failed.name))
    })

  return {
    async run(id: string, sample: Buffer) {
      try {
        const traits = await traitsOfSample(sample)
        stored.finish(id, voiceWith(traits, wordsFor(traits).join('，')))
      } catch (failure) {
        if (!(failure instanceof UnusableSample)) console.error(failure)
        fail(id, failure instanceof UnusableSample ? failure.message : '处理录音时出错了')
      }
    },
    /** For the jobs of a process that ended before they did. */
    failInterrupted() {
      for (const id of stored.unfinished()) fail(id, '服务重启，任务中断了，请重新提交')
    },
  }
}
