/*
 * Gives a group page its voice, both reading messages aloud and taking spoken input, and shares it
 * with the components below through provide and inject. Finished replies arrive through the page's
 * `replyListeners` and are queued if their member is set to be read automatically, while a tap
 * speaks a message directly. Spoken input becomes a sent message when a group is open, and
 * otherwise stays in the draft.
 */
import { type InjectionKey, inject, onScopeDispose, provide, watch } from 'vue'
import { switchToKeyboard } from '../../../conversation/chatkit/input/switchToKeyboard.ts'
import { cleanTtsText } from '../../../conversation/chatkit/speechText.ts'
import { useReturn } from '../../../kit/useReturn.ts'
import { voiceOfFirst } from '../../../media/voice/speakerVoice.ts'
import { withoutMedia } from '../../../media/voice/spokenText.ts'
import { useHoldToTalk } from '../../../media/voice/useHoldToTalk.ts'
import { useSpeech } from '../../../media/voice/useSpeech.ts'
import { showToast } from '../../../shell/notices/notices.ts'
import { agentStore } from '../../../shell/stores/agentStore.ts'
import { autoReadStore } from '../../../shell/stores/autoRead.ts'
import type { GroupPage } from '../groupPage.ts'
import type { GroupMessage } from '../groupRecord.ts'

const LONGEST_SPEECH = 500
const GAP_MS = 300

const resolveAgentVoice = (agent: unknown) => voiceOfFirst([agent], { takesOlderForm: true })

/** Members' messages read aloud, each in its own voice: on a tap, or by themselves as they are finished. */
function useGroupSpeech({ currentId, currentGroup, replyListeners }: GroupPage) {
  const speech = useSpeech<GroupMessage>({
    // A message whose agent isn't in the store still gets a key: the current id, or "group" when
    // there is none.
    speakerOf({ message }) {
      const agent = agentStore.getAgentById(message?.agentId ?? '')
      return { key: agent?.id ?? currentId.value ?? 'group', voice: resolveAgentVoice(agent) }
    },
    // Media is removed before the cut, so it uses up none of the 500 characters. A text with
    // nothing left to say gives an empty list instead of an empty piece.
    split: (text) => [cleanTtsText(withoutMedia(text).slice(0, LONGEST_SPEECH))].filter(Boolean),
    cachesClones: true,
    gapMs: GAP_MS,
    isAllowed: ({ message }) =>
      autoReadStore.ensureAllowed(message?.agentId, () => {
        if (message) message._autoRead = true
      }),
  })

  // Each reading is charged, and another device may have switched it off
  function loadAutoRead() {
    // Only members that this device has switched on are asked about; the others wouldn't be read
    // automatically anyway.
    const members = currentGroup.value?.memberIds ?? []
    for (const id of members.filter(autoReadStore.isAutoRead)) void autoReadStore.hydrateFromBackend(id)
  }
  watch(currentId, loadAutoRead, { immediate: true })
  useReturn(loadAutoRead)

  function readAutomatically(finished: GroupMessage[]) {
    // Each bubble joins the queue by itself, in the order given, so its own member's setting and
    // voice apply.
    for (const message of finished)
      if (autoReadStore.isAutoRead(message.agentId)) speech.enqueueSpeech({ text: message.text, message })
  }
  replyListeners.add(readAutomatically)
  // The set belongs to the page, and a listener left in it would go on queueing speech for a scope
  // that has ended.
  onScopeDispose(() => replyListeners.delete(readAutomatically))

  // Compares the message itself, not its text, so two messages with the same words aren't mixed
  // up.
  const isPlaying = (message: GroupMessage) => speech.current.value?.message === message

  /** A second tap on the message that plays pauses or resumes it. */
  function speakGroupMessage(message: GroupMessage) {
    if (isPlaying(message)) speech.togglePause()
    else void speech.speakReply({ text: message.text, message })
  }

  return { isPlaying, isPaused: speech.isPaused, speakGroupMessage }
}

function useVoiceInput(page: GroupPage) {
  const { currentGroup, draft } = page
  return useHoldToTalk({
    chat: () => currentGroup.value?.id ?? '',
    maxSec: 30,
    silenceSec: 2,
    draft,
    sendsAfterAutoStop: true,
    sendSpoken(text) {
      const group = currentGroup.value
      if (group) page.streamGroupReply(group, page.addUserMessage(group, text))
      else draft.value += text
    },
    submitDraft() {
      // The quiet form sends without calling `keepWriting` on the input, since the user was
      // speaking rather than typing.
      if (currentGroup.value) page.sendGroupMessage(true)
      else showToast('✅ 已识别（选一个群后自动发送）', 'success')
    },
    editDraft: () => switchToKeyboard(page.isVoiceMode, page.input),
  })
}

const createGroupVoice = (page: GroupPage) => ({ ...useGroupSpeech(page), voiceInput: useVoiceInput(page) })
type GroupVoice = ReturnType<typeof createGroupVoice>

const key: InjectionKey<GroupVoice> = Symbol('group voice')

export const provideGroupVoice = (page: GroupPage) => provide(key, createGroupVoice(page))
/**
 * The cast holds only below a component that has called `provideGroupVoice`; elsewhere `inject`
 * gives undefined.
 */
export const useGroupVoice = () => inject(key) as GroupVoice
