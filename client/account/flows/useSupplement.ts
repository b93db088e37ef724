import { computed, reactive, ref } from 'vue'
import { optionalText, recordOf, textOf } from '../../../contract/fields.ts'
import { apiClient } from '../../shell/apiClient.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/replies.ts'

const accountReports = {
  merged: () => showToast('已分析并合并到角色记忆', 'success'),
  refused: (error?: string) => showToast(error ?? '合并失败', 'error'),
  failed: (reason: string) => showToast(`合并失败：${reason}`, 'error'),
}

/** Sends more material about a skill character, to be merged into its memory. */
export function useSupplement(report = accountReports) {
  const form = reactive({ isOpen: false, slug: '', text: '', fileNames: '' })
  const isAnalysing = ref(false)
  const result = ref<{ memory: string; persona: string }>()
  const canMerge = computed(() => form.slug !== '' && form.text.trim() !== '' && !isAnalysing.value)

  /** Appends the files' texts; an unreadable one is skipped. */
  async function addFiles(files: File[]) {
    const texts = await Promise.all(
      files.map((file) =>
        file.text().then(
          (text) => `\n\n${text}`,
          () => '',
        ),
      ),
    )
    form.text = (form.text + texts.join('')).trim()
    form.fileNames = files.map(({ name }) => name).join('、')
  }

  async function merge() {
    if (!canMerge.value) return
    isAnalysing.value = true
    try {
      const reply = recordOf(await apiClient.supplementMemory(form.slug, form.text.trim()))
      if (!reply.success && !reply.memory_preview) return report.refused(optionalText(reply.error))
      result.value = { memory: textOf(reply.memory_preview), persona: textOf(reply.persona_preview) }
      report.merged()
    } catch (failure) {
      report.failed(failureText(failure, '网络错误'))
    } finally {
      isAnalysing.value = false
    }
  }

  return { form, isAnalysing, result, canMerge, addFiles, merge }
}
