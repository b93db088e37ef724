import { deviceStorage } from '../../kit/storage.ts'
import { showToast, toasts } from './notices.ts'

const TEXT = '本机存储空间不足，刚才的更改没有保存'

export function tellOfLostChange() {
  if (!toasts.value.some(({ text }) => text === TEXT)) showToast(TEXT, 'error')
}

/** Says it when the device has no room for something that the user made. Caches and counters may fail unseen. */
export function tellOfLostChanges() {
  deviceStorage.whenRefused = async (key) => {
    const { storedRecordOf } = await import('../storedKeys/storedRecords.ts')
    if (storedRecordOf(key)?.isHandmade) tellOfLostChange()
  }
}
