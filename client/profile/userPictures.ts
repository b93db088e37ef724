/*
 * Uploads the user's avatar and cover, and keeps the cover's address for the page. sendAvatar only
 * reports whether the upload worked and leaves showing the new picture to its caller, while
 * useCover updates its own ref from the reply. Failed uploads are toasted through tellFailure; a
 * cover that can't be read is passed over.
 */
import { ref } from 'vue'
import { recordOf, textOf } from '../../contract/fields.ts'
import { showToast } from '../shell/notices/notices.ts'
import { Refusal } from '../shell/requests/replies.ts'
import { checked, formOf, slow } from '../shell/requests/requestTable.ts'

/**
 * The two uploads use different form fields: 'image' with the caller's file name for the cover,
 * 'file' with a fixed name for the avatar, since a Blob has no name of its own.
 */
export const pictureClient = {
  cover: checked(recordOf, () => ['GET', '/api/moments/cover-user']),
  uploadCover: checked(
    recordOf,
    (file: Blob, name: string) => [
      'makes',
      'POST',
      '/api/moments/cover-upload-user',
      formOf('image', file, name),
    ],
    slow,
  ),
  uploadAvatar: checked(
    recordOf,
    (file: Blob) => ['makes', 'POST', '/api/user/avatar', formOf('file', file, 'avatar.png')],
    slow,
  ),
}

/**
 * Only a Refusal's message is shown to the user. Other errors, and a Refusal with an empty
 * message, give the fallback.
 */
function tellFailure(failure: unknown, fallback: string) {
  showToast((failure instanceof Refusal && failure.message) || fallback, 'error')
}

/** Whether the service has stored the picture; a failure is toasted. */
export async function sendAvatar(file: Blob): Promise<boolean> {
  try {
    await pictureClient.uploadAvatar(file)
    return true
  } catch (failure) {
    tellFailure(failure, '头像上传失败')
    return false
  }
}

export function useCover() {
  const cover = ref('')

  async function loadCover() {
    const reply = await pictureClient.cover().catch(() => undefined) // The page does without a cover
    if (reply?.success && reply.cover) cover.value = textOf(reply.cover)
  }

  async function uploadCover(file: File, name = file.name) {
    try {
      const reply = await pictureClient.uploadCover(file, name)
      // A reply can arrive and still say no. Thrown here, it lands in the catch below, which
      // toasts its message and leaves the old cover in place.
      if (!reply.success) throw new Refusal(reply)
      cover.value = textOf(reply.cover)
      showToast('封面已更换', 'success')
    } catch (failure) {
      tellFailure(failure, '封面上传失败')
    }
  }
  return { cover, loadCover, uploadCover }
}
