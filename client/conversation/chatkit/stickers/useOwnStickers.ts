/*
 * Keeps the list of the user's own stickers in step with the service while they are picked,
 * uploaded and deleted. A long press marks a sticker for deletion, and a plain tap hands it to
 * `select`. An upload asks for consent, shrinks the files, posts them in one form and puts the
 * accepted ones at the front. Where a request gets no answer, the service's catalogue decides
 * whether it took effect.
 */
import { ref, shallowRef, watch } from 'vue'
import type { OwnSticker } from '../../../../contract/chat/stickers.ts'
import { scalePicture } from '../../../kit/pictures.ts'
import { useLoad } from '../../../kit/useLoad.ts'
import { useTimeout } from '../../../kit/useTimeout.ts'
import { askConsent, recordConsent } from '../../../shell/compliance/consentLog.ts'
import { showToast } from '../../../shell/notices/notices.ts'
import { failureText, Refusal } from '../../../shell/requests/replies.ts'
import { sentSurely } from '../../../shell/requests/sentSurely.ts'
import { logFailure, reasonsOf, stickerClient } from './stickerClient.ts'
import { ownPick, type StickerPick } from './stickerPick.ts'

const SIDE = 512
const HOLD_MS = 500
/**
 * New stickers start out without a label and mostly as pending; a later reload fetches what the
 * service has made of them.
 */
const RELOAD_AFTER_MS = 5000

const CONSENT = 'sticker_public_upload'
const consentText = {
  title: '贴纸公开授权确认',
  body: '你上传的贴纸将进入公共贴纸库，供平台所有用户使用。请确认该图片为你本人创作或已获授权，不包含他人肖像、隐私或受版权保护的内容。',
  checkboxText: '我已阅读并同意公开上传该贴纸供平台用户使用',
}

/**
 * The type of the result has to be checked, because an encoder that lacks WebP doesn't fail. JPEG
 * is then the second try, from the original file.
 */
async function shrink(file: File) {
  const webp = await scalePicture(file, { side: SIDE, type: 'image/webp' })
  // A platform that can't encode WebP answers with PNG
  return webp.type === 'image/webp' ? webp : scalePicture(file, { side: SIDE, type: 'image/jpeg' })
}

/** The upload form, and a note for each file that couldn't be put into it. */
async function formOf(files: File[]) {
  const form = new FormData()
  const notes: string[] = []
  // A file that fails only adds a note, so the others are still uploaded.
  for (const file of files) {
    try {
      form.append('files', await shrink(file), file.name || 'sticker')
    } catch (failure) {
      // Decoding fails with an exception of the platform, encoding with an error of our own
      notes.push(`${file.name || '文件'}: ${failure instanceof DOMException ? '图片格式不支持' : '压缩失败'}`)
    }
  }
  return { form, notes }
}

/** The user's own stickers: loaded whenever their tab is entered, picked, uploaded and deleted. */
export function useOwnStickers(isShown: () => boolean, select: (pick: StickerPick) => void) {
  const { data: stickers, isLoading, failure, load } = useLoad(stickerClient.own, [])
  const isUploading = ref(false)
  const marked = shallowRef<OwnSticker>()
  const reload = useTimeout()
  const hold = useTimeout()
  let wasHeld = false

  // Only a change of `isShown` triggers this, so a tab that is shown from the start wouldn't load
  // here.
  watch(isShown, (shown) => shown && load())
  watch(failure, (now) => now && logFailure(now))

  // Calling `endHold` within 500 ms cancels the press, and the tap then counts as a pick.
  function startHold(sticker: OwnSticker) {
    wasHeld = false // Most platforms send no tap after a long press
    hold.start(HOLD_MS, () => {
      wasHeld = true
      marked.value = sticker
    })
  }

  function pick(sticker: OwnSticker) {
    // Swallows one tap after a long press; the next one picks again.
    if (wasHeld) wasHeld = false
    else if (sticker.status === 'pending') showToast('这张还在识别中，稍等一下', 'info')
    else select(ownPick(sticker))
  }

  async function removeMarked() {
    const id = marked.value?.id
    // Cleared before the request, so a second call finds no id and sends nothing.
    marked.value = undefined
    if (!id) return
    try {
      // The second argument tells whether the deletion took effect: it did if the catalogue no
      // longer lists the id.
      await sentSurely(
        stickerClient.remove(id),
        async () => !(await stickerClient.own()).some((sticker) => sticker.id === id),
      )
      stickers.value = stickers.value.filter((sticker) => sticker.id !== id)
    } catch (thrown) {
      showToast((thrown instanceof Refusal && thrown.message) || '删除失败', 'error')
    }
  }

  // The tab is checked when the time is up, not when the timer starts.
  const reloadSoon = () => reload.start(RELOAD_AFTER_MS, () => isShown() && void load())

  /** Gives the reasons for the files that the service rejected. */
  async function post(form: FormData): Promise<string[]> {
    // Both values must be taken before the upload. If the list had never loaded, `before` would be
    // empty and every old sticker would pass for a new one.
    const isKnown = !isLoading.value && !failure.value
    const before = new Set(stickers.value.map(({ id }) => id))
    try {
      const { accepted, reasons } = await stickerClient.upload(form)
      const added = accepted.map(({ id, status }) => ({
        id,
        label: '',
        desc: '',
        status: status || 'pending',
      }))
      // Accepted a and b are shown as b, a and then the older stickers.
      stickers.value = [...added.reverse(), ...stickers.value]
      reloadSoon()
      return reasons
    } catch (thrown) {
      if (!(thrown instanceof Refusal)) {
        // Without an answer they may be public already, and the next try would add them again
        const isReloaded = await load()
        // With `new` and `old` known before, a reloaded `sent` proves that the upload arrived. If
        // the old list was unknown, the reload failed or nothing is new, the failure goes on to
        // `upload`.
        if (!isKnown || !isReloaded || stickers.value.every(({ id }) => before.has(id))) throw thrown
        reloadSoon()
        return []
      }
      showToast(thrown.message || '上传失败', 'error')
      return reasonsOf(thrown.reply)
    }
  }

  async function upload(files: File[]) {
    // Consent is asked for each upload and recorded only once it is given.
    if (!files.length || !(await askConsent(CONSENT, consentText)).ok) return
    recordConsent(CONSENT)
    isUploading.value = true
    try {
      const { form, notes } = await formOf(files)
      // Only the first note is shown, and problems with local files come before the reasons of the
      // service.
      const [first] = [...notes, ...(form.has('files') ? await post(form) : ['没有可上传的图片'])]
      if (first) showToast(first, 'error')
    } catch (thrown) {
      showToast(`上传失败: ${failureText(thrown, '网络错误')}`, 'error')
    } finally {
      isUploading.value = false
    }
  }

  return {
    stickers,
    isLoading,
    failure,
    isUploading,
    marked,
    startHold,
    endHold: hold.stop,
    pick,
    removeMarked,
    upload,
  }
}
