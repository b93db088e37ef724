/*
 * Loads, replaces and removes the background picture of the user's moments. An upload or a removal
 * changes the address after the service has confirmed it, and resets `hasFailed` so that the new
 * picture gets its own try.
 */
import { ref } from 'vue'
import { showToast } from '../../shell/notices/notices.ts'
import { refusalText } from '../../shell/requests/replies.ts'
import { useWrite } from '../../shell/requests/useWrite.ts'
import { momentsClient, passOver } from './momentsClient.ts'

export function useUserCover() {
  /** Empty for the default cover. */
  const address = ref('')
  const hasFailed = ref(false)
  const { write, isBusy: isUploading } = useWrite()

  function take(cover: string, toast: string) {
    address.value = cover
    hasFailed.value = false
    showToast(toast, 'success')
  }

  return {
    address,
    hasFailed,
    isUploading,
    async load() {
      // An empty answer is taken over, since it means the default cover. Just a missing one keeps
      // the present address.
      address.value = (await momentsClient.userCover().catch(passOver)) ?? address.value
    },
    upload: (file: File) =>
      write(
        async () => take(await momentsClient.uploadUserCover(file), '朋友圈背景已更新'),
        (failure) => showToast(refusalText(failure, '上传失败'), 'error'),
      ),
    async restore() {
      if (await momentsClient.removeUserCover().catch(passOver)) take('', '已恢复默认背景')
      else showToast('没能恢复默认背景，请重试', 'error')
    },
  }
}
