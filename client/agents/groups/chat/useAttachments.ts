import { nextTick } from 'vue'
import { keepPicture } from '../../../conversation/chatkit/input/useKeptDraft.ts'
import type { StickerPick } from '../../../conversation/chatkit/stickers/stickerPick.ts'
import { scalePicture, toDataUrl } from '../../../kit/pictures.ts'
import { showToast } from '../../../shell/notices/notices.ts'
import type { GroupPage } from '../groupPage.ts'

/** Pictures are stored inside their message, and the device's storage holds only a few megabytes. */
const LONGEST_SIDE = 1280

/** What the pickers add to the next message. */
export function useAttachments({ currentGroup, pendingImages, draft, input }: GroupPage) {
  function addPictures(addresses: string[]) {
    pendingImages.value = [...pendingImages.value, ...addresses]
  }

  function removePicture(index: number) {
    pendingImages.value = pendingImages.value.filter((_, place) => place !== index)
  }

  /** Another group, or none, may be open by the time a picture is read. */
  async function addFiles(files: File[]) {
    const group = currentGroup.value?.id ?? ''
    for (const file of files) {
      const address = await scalePicture(file, { side: LONGEST_SIDE })
        .then(toDataUrl)
        .catch(() => undefined)
      if (address) keepPicture(group, address)
      else showToast('图片读取失败', 'error')
    }
  }

  function addToken(token: string) {
    if (token) draft.value = `${draft.value} ${token} `.trim()
  }

  async function applyStickerPick({ fromLib, fromEmoji, builtin, text, name, url }: StickerPick) {
    if (fromLib) return addPictures([url])
    if (!fromEmoji && !builtin) return addToken(`![${name}](${url})`)
    addToken(text || (builtin ? `[${name}]` : name))
    await nextTick()
    input.value?.focus()
  }

  return { addPictures, removePicture, addFiles, applyStickerPick }
}
