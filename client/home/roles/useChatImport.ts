import { onScopeDispose } from 'vue'
import { useRouter } from 'vue-router'
import { handOverChat } from '../../characters/importedChat.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { chatOf } from './roleRoutes.ts'

interface ImportReply {
  /** The service made a character of the file. */
  slug?: string
  /** The file's text still has to go through the wizard. */
  need_analyze?: boolean
  parsed_text?: string
  char_count?: number
  error?: string
}

/** Sends a chat file to the service and goes on to where its character is, or is made. */
export function useChatImport(say: (text: string) => void) {
  const router = useRouter()
  let hasLeft = false
  onScopeDispose(() => {
    hasLeft = true
  })

  async function importChat(file: File) {
    const form = new FormData()
    form.append('file', file)
    try {
      const reply = (await apiClient.uploadFile<ImportReply | null>(form)) ?? {}
      if (hasLeft) return
      const { slug, need_analyze, parsed_text = '', char_count = parsed_text.length, error } = reply
      if (slug) {
        showToast('导入成功，正在打开聊天', 'success') // Stays while the screen changes
        return await router.push(chatOf({ kind: 'friend', id: slug, name: '' }))
      }
      if (!need_analyze) return say(error || '导入失败')
      if (!handOverChat({ fileName: file.name, parsed_text, char_count })) return say('文件太大，导入失败')
      showToast('文件已上传，请在创建向导里继续分析')
      await router.push('/create')
    } catch (failure) {
      say(failureText(failure, '导入失败'))
    }
  }

  return { importChat }
}
