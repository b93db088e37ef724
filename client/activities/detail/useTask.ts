import { computed, reactive, ref, shallowRef } from 'vue'
import { numberOf } from '../../../contract/fields.ts'
import { dailyLimitOf, type TaskSubmission } from '../../../contract/play/activities.ts'
import { toDataUrl } from '../../kit/pictures.ts'
import { useNewDay } from '../../kit/useNewDay.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { forgetUnanswered } from '../../shell/requests/writeKeys.ts'
import { accepted, activityPath, readSuccess } from '../requests.ts'
import { useInFlight } from '../useInFlight.ts'
import { participate, submissionOf, uploadScreenshot } from './taskRequests.ts'
import type { Opening } from './useActivityDetail.ts'

/** `draft` outlives the dialog: a picked picture and typed text stay until they are submitted. */
export function useTask(
  opening: Opening,
  draft: { picture: string; text: string },
  loadBalance: () => Promise<void>,
) {
  const config = computed(() => opening.activity.value.task_config)
  const submissions = shallowRef<TaskSubmission[]>([])
  const todayCount = ref(0)
  const isFormOpen = ref(false)
  const post = reactive({ platform: '', link: '', views: '' })
  const { run, isBusy } = useInFlight()
  /** A submission without an answer is sent again with the same upload, so that it is known as a repeat. */
  let uploaded = { picture: '', image: '' }

  const isAtLimit = computed(() => todayCount.value >= dailyLimitOf(config.value))
  const isComplete = computed(() =>
    config.value?.platforms
      ? !!post.platform && !!post.link.trim() && !!draft.picture && numberOf(post.views) >= 0
      : !!draft.text.trim() || !!draft.picture,
  )

  async function loadMySubmissions() {
    const reply = await readSuccess(activityPath(opening.id, '/my-submission'), '获取提交记录失败:')
    if (!reply || !Array.isArray(reply.submissions)) return false
    submissions.value = reply.submissions.map(submissionOf)
    todayCount.value = numberOf(reply.today_count)
    return true
  }

  async function pickPicture(file: File) {
    try {
      draft.picture = await toDataUrl(file)
    } catch {
      showToast('图片读取失败', 'error')
    }
  }

  const submitTask = () =>
    run(async () => {
      if (!isComplete.value) return
      const isSocial = !!config.value?.platforms
      const { picture } = draft
      const text = draft.text.trim()
      const details = isSocial
        ? { platform: post.platform, link: post.link.trim(), metric_value: numberOf(post.views) }
        : { platform: '', link: '', metric_value: 0 }

      if (uploaded.picture !== picture || !uploaded.image)
        uploaded = { picture, image: picture && (await uploadScreenshot(opening.id, picture)) }
      const { image } = uploaded
      const isPictureLost = !!picture && !image
      // Where the picture is the proof, sending without it would waste one of the day's tries
      if (isPictureLost && (isSocial || !text)) return showToast('截图上传失败，请重试', 'error')
      // Another device may have sent some since, which must not pass for this one
      const before = (await loadMySubmissions()) ? todayCount.value : Number.POSITIVE_INFINITY
      const answered = participate(opening.id, { text, image, ...details })
        .catch(async (failure) => {
          await loadMySubmissions()
          if (todayCount.value <= before) throw failure
          forgetUnanswered(activityPath(opening.id)) // The next one may read the same
          return { success: true } // It has arrived, and a second one would use up a try
        })
        .then((reply) => {
          uploaded = { picture: '', image: '' }
          return reply
        })
      if (!(await accepted(answered, '提交失败'))) return

      showToast('✅ 提交成功，等待审核！', 'success')
      if (isPictureLost) showToast('截图上传失败，本次只提交了文字说明', 'info')
      isFormOpen.value = false
      Object.assign(draft, { picture: '', text: '' })
      Object.assign(post, { platform: '', link: '', views: '' })
      void loadBalance() // A task without review pays its reward at once
      await loadMySubmissions()
    })

  useNewDay(loadMySubmissions)

  return {
    config,
    draft,
    post,
    submissions,
    todayCount,
    isAtLimit,
    isComplete,
    isFormOpen,
    isBusy,
    loadMySubmissions,
    pickPicture,
    submitTask,
  }
}

export type Task = ReturnType<typeof useTask>
