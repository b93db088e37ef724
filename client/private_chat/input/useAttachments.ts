/*
 * Puts picked pictures, emoji and stickers into the next private message. A library picture joins
 * the pending pictures, an emoji goes into the draft at the caret, and a sticker sets the waiting
 * id, adds its picture and is sent at once. Uploads end in the same pending list, or in the kept
 * draft if the chat was closed meanwhile.
 */
import { computed, nextTick, ref } from 'vue'
import { keepPicture } from '../../conversation/chatkit/input/useKeptDraft.ts'
import type { StickerPick } from '../../conversation/chatkit/stickers/stickerPick.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText, refusalText } from '../../shell/requests/replies.ts'
import { privateChatClient } from '../privateChatClient.ts'
import type { PrivateChat } from '../usePrivateChat.ts'

/** How pictures and stickers get into the next message. */
export function useAttachments({
  input,
  draft,
  pendingImages,
  pendingStickerId,
  sendPrivateMessage,
  chatKey,
  isClosed,
}: PrivateChat) {
  // A count and not a flag, since several files upload at once: when the first of two finishes, 1
  // is left and `isUploading` stays true.
  const uploads = ref(0)
  /** The picture of the sticker whose id waits for the next send. */
  let stickerAddress = ''

  function addPictures(addresses: string[]) {
    pendingImages.value = [...pendingImages.value, ...addresses.filter(Boolean)]
  }

  function removePicture(index: number) {
    pendingImages.value = pendingImages.value.toSpliced(index, 1)
    // The id must go with its picture; it stays while the same address is still in the list.
    if (!pendingImages.value.includes(stickerAddress)) pendingStickerId.value = ''
  }

  async function uploadChatImage(file: File) {
    uploads.value++
    try {
      const address = await privateChatClient.uploadImage(chatKey, file)
      if (address && isClosed()) keepPicture(chatKey, address)
      else addPictures([address])
    } catch (failure) {
      showToast(`图片上传失败: ${refusalText(failure, '') || failureText(failure, '网络错误')}`, 'error')
    }
    uploads.value--
  }

  function appendText(text: string) {
    draft.value = `${draft.value} ${text} `.trim()
  }

  async function insertAtCaret(text: string) {
    const box = input.value?.box
    if (!box) return appendText(text)
    // A selection is replaced. With "ab" and the caret after "a", "[x]" gives "a[x] b" and the
    // caret lands at 5.
    const before = `${draft.value.slice(0, box.selectionStart)}${text} `
    draft.value = before + draft.value.slice(box.selectionEnd)
    // The box gets the new draft only at Vue's next flush; before that the caret would be set in
    // the old text.
    await nextTick()
    box.setSelectionRange(before.length, before.length)
    box.focus()
  }

  async function applyStickerPick(pick: StickerPick) {
    if (pick.fromLib) return addPictures([pick.url])
    if (pick.fromEmoji) return insertAtCaret(pick.text || pick.name)
    if (!pick.fromSticker)
      return pick.builtin ? insertAtCaret(`[${pick.name}]`) : appendText(`![${pick.name}](${pick.url})`)
    pendingStickerId.value = pick.stickerId ?? ''
    stickerAddress = pick.url
    addPictures([pick.url])
    await nextTick()
    await sendPrivateMessage()
  }

  return {
    isUploading: computed(() => uploads.value > 0),
    addPictures,
    removePicture,
    // `uploadChatImage` catches its own failures, so one failed file doesn't stop the others.
    uploadPictures: (files: File[]) => void Promise.all(files.map(uploadChatImage)),
    applyStickerPick,
  }
}
