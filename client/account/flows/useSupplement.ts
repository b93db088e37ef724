/*
 * Collects text and file contents in one form and sends them as a supplement to a character's
 * memory. Both file readers append to `form.text`, and `submitSupplement` sends it trimmed. The
 * caller's `report` decides which replies count as a merge and how each outcome is told. The text
 * last merged is remembered, so that it no longer counts as unsaved.
 */
import { computed, reactive, ref } from 'vue'
import { type Fields, optionalText, recordOf, textOf } from '../../../contract/fields.ts'
import { isLongText, useUnsaved } from '../../kit/unsaved.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { readTextFile } from './readTextFile.ts'

export interface SupplementReports {
  /** Whether the reply tells of a merge; by default, whether its `status` is "ok". */
  isMerged?: (reply: Fields) => boolean
  merged?: () => void
  /**
   * Called when a reply arrived but isn't a merge; `error` is missing if the reply names none.
   */
  refused: (error?: string) => void
  /**
   * Called when the request throws, with the reason as text.
   */
  failed: (reason: string) => void
}

const hasStatusOk = (reply: Fields) => reply.status === 'ok'

const accountReports: SupplementReports = {
  // Wider than the default: a truthy `success` or a memory preview is enough, whatever `status`
  // says.
  isMerged: (reply) => Boolean(reply.success || reply.memory_preview),
  merged: () => showToast('已分析并合并到角色记忆', 'success'),
  refused: (error?: string) => showToast(error ?? '合并失败', 'error'),
  failed: (reason: string) => showToast(`合并失败：${reason}`, 'error'),
}

/** Sends more material about a skill character, to be merged into its memory. */
export function useSupplement(report = accountReports) {
  const form = reactive({ isOpen: false, slug: '', text: '', fileNames: '' })
  const isAnalysing = ref(false)
  const result = ref<{ memory: string; persona: string }>()
  let merged = ''
  // Compared trimmed, because `merged` holds the trimmed text that was sent.
  useUnsaved(() => isLongText(form.text) && form.text.trim() !== merged)
  const canMerge = computed(() => form.slug !== '' && form.text.trim() !== '' && !isAnalysing.value)

  const tellUnreadable = (failure: unknown) =>
    showToast(`读取文件失败: ${failureText(failure, '未知错误')}`, 'error')

  /** Appends the files' texts; an unreadable one is reported. */
  async function addFiles(files: File[]) {
    // Each failure becomes an empty string, so one unreadable file doesn't lose the others, and
    // the texts keep the order of `files`.
    const texts = await Promise.all(
      files.map((file) =>
        readTextFile(file).then(
          (text) => `\n\n${text}`,
          (failure) => {
            tellUnreadable(failure)
            return ''
          },
        ),
      ),
    )
    // `form.text` is read after the files, so typing done meanwhile is kept. The trim drops the
    // blank lines before a first file: "" and "\n\nabc" give "abc".
    form.text = (form.text + texts.join('')).trim()
    form.fileNames = files.map(({ name }) => name).join('、')
  }

  /** Appends the text files among `files`, each under a line that names it; an unreadable one is reported. */
  async function readSupplementFiles(files: File[]) {
    const textFiles = files.filter(({ name }) => /\.(txt|csv|md|json)$/i.test(name))
    if (textFiles.length === 0) return
    form.fileNames = textFiles.map(({ name }) => name).join(', ')
    // Read one after another, so the sections follow the order of the files.
    for (const file of textFiles) {
      try {
        const text = await readTextFile(file)
        form.text += `\n\n--- 来自文件: ${file.name} ---\n${text}`
      } catch (failure) {
        tellUnreadable(failure)
      }
    }
  }

  async function submitSupplement() {
    // Also stops a second submission, since `canMerge` is false while one is running.
    if (!canMerge.value) return
    isAnalysing.value = true
    // Fixed before the request: edits made while waiting differ from `merged` and still count as
    // unsaved.
    const text = form.text.trim()
    try {
      const reply = recordOf(await apiClient.supplementMemory(form.slug, text))
      // Returning here still runs `finally`, so the form is released.
      if (!(report.isMerged ?? hasStatusOk)(reply)) return report.refused(optionalText(reply.error))
      merged = text
      result.value = { memory: textOf(reply.memory_preview), persona: textOf(reply.persona_preview) }
      report.merged?.()
    } catch (failure) {
      report.failed(failureText(failure, '网络错误'))
    } finally {
      isAnalysing.value = false
    }
  }

  return { form, isAnalysing, result, canMerge, addFiles, readSupplementFiles, submitSupplement }
}
