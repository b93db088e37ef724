/*
 * Holds the state of the feedback form: the draft, its screenshot, the message about the last
 * attempt and the user's earlier feedback. A picked screenshot is scaled in the background, and
 * submit waits for that before it copies and sends the form. After a success the list is loaded
 * again, which also marks the replies as read.
 */
import { onMounted, reactive, ref, shallowRef } from 'vue'
import {
  type FeedbackItem,
  type FeedbackSubmission,
  feedbackTooShort,
  SHORTEST_FEEDBACK,
} from '../../../contract/account/feedback.ts'
import { textOf } from '../../../contract/fields.ts'
import { toDataUrl } from '../../kit/pictures.ts'
import { isLongText, useUnsaved } from '../../kit/unsaved.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { fetchOwnFeedback, markRepliesRead, sendFeedback } from './feedbackClient.ts'
import { scaleScreenshot } from './scaleScreenshot.ts'

/**
 * 8,388,608 bytes, measured on the picked file before it is scaled.
 */
const LARGEST_SCREENSHOT = 8 * 1024 * 1024

export function useFeedback() {
  const form = reactive<FeedbackSubmission>({ type: '功能建议', content: '', contact: '', image: '' })
  useUnsaved(() => isLongText(form.content))
  const items = shallowRef<FeedbackItem[]>([])
  const isSubmitting = ref(false)
  const message = reactive({ text: '', isError: false })
  const latestPick = useLatest()
  // The work on the last accepted pick, for submit to wait on. It starts out resolved, so a form
  // without a picture is sent at once, and attach catches its own failures, so waiting on it
  // doesn't throw.
  let scaling = Promise.resolve()

  // Sets both fields together, so an old `isError` can't stay with a new text. `tell('')` clears
  // the message.
  const tell = (text: string, isError = true) => void Object.assign(message, { text, isError })

  async function load() {
    const fresh = await fetchOwnFeedback()
    if (!fresh) return // Replies that weren't shown stay unread
    items.value = fresh
    await markRepliesRead()
  }

  async function attach(file: File) {
    // Two pictures may be scaled at the same time; a slow earlier one must not replace the later
    // pick when it finishes.
    const isLatest = latestPick.begin()
    try {
      const image = await scaleScreenshot(await toDataUrl(file))
      if (isLatest()) form.image = image
    } catch {
      showToast('请选择图片文件', 'error')
    }
  }

  function pickScreenshot(file: File) {
    // A refused file leaves the picture already in the form, and any scaling under way, as they
    // are.
    if (!file.type.startsWith('image/')) showToast('请选择图片文件', 'error')
    else if (file.size > LARGEST_SCREENSHOT) showToast('图片太大，请换一张（< 8MB）', 'error')
    else scaling = attach(file)
  }

  function removeScreenshot() {
    // Without this, a picture still being scaled would appear in the form after its removal.
    latestPick.cancel()
    form.image = ''
  }

  async function submit() {
    const content = form.content.trim()
    if (content.length < SHORTEST_FEEDBACK) return tell(feedbackTooShort)
    // The flag is set before the first await, so a second click can't send the same feedback
    // again.
    if (isSubmitting.value) return
    isSubmitting.value = true
    tell('')
    try {
      await scaling
      // Copied after the wait, so that it includes the picture just scaled. It keeps the text
      // untrimmed: ' hello ' is sent as 'hello', but the comparison below still finds the field
      // unchanged and empties it.
      const sent = { ...form }
      const { isAccepted, reply } = await sendFeedback({
        ...sent,
        content: sent.content.trim(),
        contact: sent.contact.trim(),
      })
      // A refusal leaves the form filled for another try; `finally` runs on this return too.
      if (!isAccepted) return tell(textOf(reply.message) || '提交失败，请稍后再试')
      tell('已提交，谢谢你的反馈！', false)
      // What was typed meanwhile hasn't been sent
      for (const field of ['content', 'contact', 'image'] as const)
        if (form[field] === sent[field]) form[field] = ''
      showToast('提交成功', 'success')
      await load()
    } catch {
      tell('网络错误，请稍后再试')
    } finally {
      isSubmitting.value = false
    }
  }

  onMounted(load)
  return { form, items, isSubmitting, message, pickScreenshot, removeScreenshot, submit }
}

export type Feedback = ReturnType<typeof useFeedback>
