import { fieldsOf, recordOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { showToast } from '../notices/notices.ts'
import { isAgeAsked } from './state.ts'

const KEY = 'rerev_age_confirm_v1'

/** Whether the user said they are an adult. Undefined without an answer; one that can't be read is none. */
export function readAgeAnswer(): boolean | undefined {
  const adult = fieldsOf(deviceStorage.json(KEY))?.adult
  return typeof adult === 'boolean' ? adult : undefined
}

export const storeAgeAnswer = (adult: boolean) => deviceStorage.setJson(KEY, { adult, time: Date.now() })

/** An identity check knows better than the user's own answer, which then needn't be asked for. */
export function takeVerifiedAge(status: unknown) {
  const { verified, minor } = recordOf(status)
  if (verified !== true) return
  storeAgeAnswer(minor !== true)
  isAgeAsked.value = false
}

/** False, after a toast, for a minor. */
export function requireAdult(message?: string): boolean {
  if (readAgeAnswer() !== false) return true
  showToast(message || '未成年人使用该功能需监护人同意', 'error')
  return false
}
