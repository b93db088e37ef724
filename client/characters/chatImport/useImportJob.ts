/*
 * Leads an import through its steps: a file or pasted text is parsed into a job with
 * conversations, some of them are selected, and commit sends the selection. The job id,
 * conversations and selection belong together and are dropped together, before a new parse and
 * after a successful commit. A failed commit keeps all three, so the same job can be sent again.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import {
  commitResultOf,
  type ParsedConversation,
  parsedConversationOf,
} from '../../../contract/characters/imports.ts'
import { idOf, listOf, recordOf, textOf } from '../../../contract/fields.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { type CommitMode, chatImportClient } from './chatImportClient.ts'
import { commitText, preselectRecent } from './importTexts.ts'

/** From a file or pasted text to the commit of the conversations chosen from it. */
export function useImportJob(reloadArchives: () => void) {
  const file = shallowRef<File>()
  const pasted = ref('')
  const error = ref('')
  const isParsing = ref(false)
  const isCommitting = ref(false)
  const conversations = ref<ParsedConversation[]>([])
  /** In the order of choosing. */
  const selection = ref(new Set<number>())
  // Empty means that there is nothing to commit.
  let jobId = ''

  // A chosen file goes before pasted text, here and in parse; text of blanks alone doesn't count.
  const canParse = computed(() => !isParsing.value && Boolean(file.value ?? pasted.value.trim()))

  function select(ids: number[]) {
    selection.value = new Set(ids)
  }
  const selectRecent = () => select(preselectRecent(conversations.value))

  function fail(text: string) {
    error.value = text
    showToast(text, 'error')
  }

  function dropJob() {
    conversations.value = []
    select([])
    jobId = ''
  }

  async function parse() {
    if (!canParse.value) return
    error.value = ''
    // Dropped before the request, so the old job can't be committed while the new one is parsed or
    // after that has failed.
    dropJob()
    isParsing.value = true
    try {
      const reply = recordOf(await chatImportClient.parse(file.value ?? pasted.value))
      error.value = textOf(reply.error)
      // The service's own error shows on the page without a toast; finally still ends the parsing.
      if (error.value) return
      jobId = idOf(reply.job_id)
      conversations.value = listOf(reply.conversations, parsedConversationOf)
      selectRecent()
      showToast(`解析出 ${conversations.value.length} 段对话`, 'success')
    } catch (failure) {
      fail(`解析失败：${failureText(failure, '网络错误')}`)
    } finally {
      isParsing.value = false
    }
  }

  async function commit(mode: CommitMode) {
    // Stops a second tap while a commit runs, and an empty selection.
    if (!jobId || selection.value.size === 0 || isCommitting.value) return
    isCommitting.value = true
    // Conversations without a title are still imported through ids, but send no name.
    const titled = conversations.value.filter(({ idx, title }) => title && selection.value.has(idx))
    const names = Object.fromEntries(titled.map(({ idx, title }) => [idx, title]))
    try {
      const reply = recordOf(
        await chatImportClient.commit({ job_id: jobId, ids: [...selection.value], mode, names }),
      )
      if (reply.error) return fail(textOf(reply.error))
      showToast(commitText(commitResultOf(reply), mode), 'success')
      // Only after a success: the job is then used up, and another tap does nothing.
      dropJob()
    } catch {
      fail('导入失败：没有收到结果，再点一次就清楚，不会重复导入')
    } finally {
      isCommitting.value = false
      reloadArchives() // Also when only the answer was lost
    }
  }

  return reactive({
    file,
    pasted,
    isPasteOpen: false,
    error,
    isParsing,
    isCommitting,
    canParse,
    conversations,
    selection,
    choose(chosen?: File) {
      if (!chosen) return
      // Closing the file dialog without a choice never gets here, so the earlier file stays.
      file.value = chosen
      error.value = ''
    },
    select,
    selectRecent,
    // delete returns false for an index that isn't selected, and only then is it added, at the
    // end. With 0, 1, 2 selected, toggling 0 twice gives 1, 2, 0.
    toggle: (idx: number) => selection.value.delete(idx) || selection.value.add(idx),
    dropJob,
    parse,
    commit,
  })
}

export type ImportJob = ReturnType<typeof useImportJob>
