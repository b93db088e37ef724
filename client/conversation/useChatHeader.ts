/*
 * Writes one chat's name, avatar, tools and typing state into the shared chatInfo, and keeps them
 * current through watchers. The store outlives a chat and may already belong to the next one, so
 * the watchers of the remark and of typing, and the clean-up, compare slugs before they write.
 */
import { onScopeDispose, shallowReactive, watch } from 'vue'
import { useRouter } from 'vue-router'
import { useRemark } from '../characters/shared/remarks.ts'
import { avatarOf } from '../characters/shared/skillAvatar.ts'
import { askConfirm, showToast } from '../shell/notices/notices.ts'
import { apiClient } from '../shell/requests/apiClient.ts'
import { exportChat } from '../shell/requests/exportChat.ts'
import { failureText, judgeReply } from '../shell/requests/replies.ts'
import { type ChatTools, chatInfo } from '../shell/stores/chatInfo.ts'
import { forgetChat } from '../shell/stores/forgetChat.ts'
import type { ChatState } from './useChatState.ts'

/** Gives the shell's bar and its settings sheet the character and the tools of this chat. */
export function useChatHeader(chat: ChatState) {
  const { slug, character } = chat
  const router = useRouter()
  const remark = useRemark(slug)

  async function clearChat() {
    const isSure = await askConfirm(`清空和 ${character.name} 的全部聊天记录？清空后无法找回。`, {
      icon: '🗑️',
      danger: true,
    })
    if (!isSure) return
    try {
      const judged = judgeReply(await apiClient.clearChat(slug), '清空失败')
      // A refusal and a thrown request both end in a toast and leave the messages alone. Only a
      // confirmed clearing reaches forgetChat and the list.
      if (!judged.done) return showToast(judged.text, 'error')
      forgetChat(slug)
      chat.replace([])
    } catch (failure) {
      showToast(failureText(failure, '清空失败'), 'error')
    }
  }

  async function share() {
    const { shareChatCard } = await import('./actions/shareCard.ts')
    shareChatCard(chat.messages.value, character.name)
  }

  /** Features that join the screen add their own tools. */
  const tools: ChatTools = shallowReactive({
    share: () => void share(),
    autoRead: true,
    goMoments: () => void router.push({ path: '/moments', query: { slug } }),
    clearChat: () => void clearChat(),
    exportChat: () => void exportChat(slug),
  })

  function fillHeader() {
    const { picture, glyph } = avatarOf(slug, character.avatar)
    // The spread keeps the fields that aren't set here. Typing is only a snapshot; its own watcher
    // carries later changes.
    chatInfo.value = {
      ...chatInfo.value,
      name: remark.value || character.name,
      slug,
      type: 'rerev',
      avatar: glyph,
      emoji: glyph,
      avatarImage: picture,
      typing: chat.isTyping.value,
      tools,
    }
  }
  // Until the name is loaded, the previous character's name and tools must not show
  if (chatInfo.value.slug !== slug) fillHeader()
  else if (remark.value) chatInfo.value.name = remark.value
  // Spreading the character reads each of its fields, so a new avatar alone triggers this too.
  // While the name is empty the getter gives an empty string, and nothing is filled.
  watch(
    () => character.name && { ...character },
    (known) => known && fillHeader(),
  )
  // The tools object is shallowReactive, so whoever shows the tools sees this one go.
  watch(chat.isUnknownCharacter, (isUnknown) => {
    if (isUnknown) tools.share = undefined
  })
  watch(remark, () => {
    if (chatInfo.value.slug === slug) fillHeader()
  })
  watch(chat.isTyping, (typing) => {
    if (chatInfo.value.slug === slug) chatInfo.value.typing = typing
  })
  onScopeDispose(() => {
    if (chatInfo.value.slug === slug) chatInfo.value.typing = false
  })
  return { tools }
}
