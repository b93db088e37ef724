/*
 * Turns quotes, questions about old messages, pictures and sticker picks into changes of the
 * shared chat state or into messages sent at once. Quotes, questions and attachments wait in that
 * state until the user sends. Emoji and built-in stickers join the draft, while other stickers go
 * straight to `sendSkillMessage`. Uploads are counted here, and their result goes either to the
 * open chat or to the store for kept pictures.
 */
import { computed, ref } from 'vue'
import { optionalText, recordOf } from '../../../contract/fields.ts'
import { firstCharacters } from '../../kit/firstCharacter.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { at, formOf } from '../../shell/requests/requestTable.ts'
import { ask } from '../../shell/requests/send.ts'
import { useInputPanels } from '../chatkit/input/useInputPanels.ts'
import { keepPicture } from '../chatkit/input/useKeptDraft.ts'
import { messageWords } from '../chatkit/markup/markupRules.ts'
import type { StickerPick } from '../chatkit/stickers/stickerPick.ts'
import type { ChatEntry } from '../entries.ts'
import type { useSending } from '../exchange/useSending.ts'
import type { ChatState } from '../useChatState.ts'

const QUOTED_CHARACTERS = 100
/** The service cuts a larger upload off, which would look like a network failure. */
const LARGEST_MB = 20

/** What goes into a message beside typed text: quote, pictures and stickers. */
export function useComposer(chat: ChatState, { sendSkillMessage }: ReturnType<typeof useSending>) {
  const focusInput = () => chat.input.value?.focus()
  const panels = useInputPanels({ afterClosing: focusInput })
  // A count and not a flag, since several uploads can overlap and the first to finish must not end
  // the busy state.
  const uploads = ref(0)

  const senderOf = ({ role }: Pick<ChatEntry, 'role'>) => (role === 'user' ? '你' : chat.character.name)

  function setQuote(message: ChatEntry) {
    // Holds a shortened copy of the words, not the entry itself, so a later change to the message
    // leaves the quote as it was.
    chat.quote.value = {
      role: message.role,
      content: firstCharacters(messageWords(message), QUOTED_CHARACTERS),
    }
    focusInput()
  }

  let lastQuestion = ''

  /** Asks the character about an old message, below what was typed before. Another choice replaces the question. */
  function remindOf(message: ChatEntry) {
    // Only an exact copy of the last question is taken out, so this must run before `lastQuestion`
    // is set anew. A question that the user has edited counts as typed text and stays.
    const typed = chat.draft.value.replace(lastQuestion, '').trimEnd()
    lastQuestion = `还记得吗？之前你说过：「${firstCharacters(messageWords(message), QUOTED_CHARACTERS)}」`
    chat.draft.value = typed ? `${typed}\n${lastQuestion}` : lastQuestion
    chat.isHistoryMode.value = true
  }

  function attach(...addresses: string[]) {
    chat.attachments.value = [...chat.attachments.value, ...addresses]
  }

  // Failures end in a toast instead of a rejection, which lets `uploadInTurn` go on with the next
  // file.
  async function uploadChatImage(file: File) {
    uploads.value++
    try {
      // Thrown inside the `try` so that it shares the toast and the countdown below. A file of
      // exactly 20,971,520 bytes still passes.
      if (file.size > LARGEST_MB * 1024 * 1024) throw new Error(`文件过大，最大 ${LARGEST_MB}MB`)
      const picture = formOf('image', file, file.name)
      const reply = recordOf(
        await ask(['makes', 'POST', at`/api/skills/${chat.slug}/upload-image`, picture], {
          timeout: 30_000,
          retries: 1,
          silent: false,
        }),
      )
      const url = optionalText(reply.url)
      // Asked only after the answer has come, because the user may have left the chat during the
      // upload.
      if (url && chat.isLeft()) keepPicture(chat.slug, url)
      else if (url) attach(url)
      else showToast(`图片上传失败: ${optionalText(reply.error) ?? '服务器未返回URL'}`, 'error')
    } catch (failure) {
      showToast(`图片上传失败: ${failureText(failure, '网络错误')}`, 'error')
    } finally {
      uploads.value--
    }
  }

  async function uploadInTurn(files: File[]) {
    // One at a time, so the attachments keep the order of the files.
    for (const file of files) await uploadChatImage(file)
  }

  function write(text: string) {
    chat.draft.value = chat.draft.value ? `${chat.draft.value} ${text} ` : `${text} `
    focusInput()
  }

  function applyStickerPick(pick: StickerPick) {
    panels.closePanels()
    if (pick.fromEmoji) return write(pick.text || pick.name)
    if (pick.fromSticker) {
      // Set before the send starts, so that the message can carry the id.
      chat.pendingStickerId.value = pick.stickerId ?? ''
      void sendSkillMessage('', false, [pick.url])
    } else if (pick.builtin) {
      return write(`[${pick.name}]`)
    } else {
      void sendSkillMessage(`![${pick.name}](${pick.url})`)
    }
    // Reached only when something was sent; picks that go into the draft have returned above.
    chat.scrollToLatest(true)
  }

  return {
    ...panels,
    isUploading: computed(() => uploads.value > 0),
    senderOf,
    setQuote,
    remindOf,
    attach,
    uploadChatImage,
    uploadInTurn,
    applyStickerPick,
  }
}
