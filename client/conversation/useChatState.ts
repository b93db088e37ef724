import { computed, onScopeDispose, reactive, ref, shallowReactive, shallowRef } from 'vue'
import type { VoiceSetting } from '../../contract/characters/agent.ts'
import type { BigEvent } from '../../contract/characters/life.ts'
import type { SkillMessage } from '../../contract/chat/chat.ts'
import { deviceStorage } from '../kit/storage.ts'
import type { HoldToTalkInput } from '../media/voice/useHoldToTalk.ts'
import { useSafety } from './chatkit/safety/useSafety.ts'
import type { ChatEntry } from './entries.ts'
import { useMessages } from './list/useMessages.ts'

/** Hooks that optional features of the screen fill in when they mount. A missing hook does nothing. */
interface JoinedActions {
  openMessageMenu?: (event: MouseEvent, message: ChatEntry) => void
  /** Called for every newly arrived reply, never for loaded history. */
  readNewReply?: (reply: ChatEntry) => void
  holdToTalk?: HoldToTalkInput
  playVoiceMessage?: (message: ChatEntry) => void
  openZoomViewer?: (address: string) => void
  openStarPanel?: (kind: 'transfer' | 'redpacket') => void
  openGiftPanel?: (tab: 'gift' | 'takeout') => void
  speakReply?: (text: string) => void
  speakComfort?: (text: string) => void
}

/** The state of one open conversation. Each character gets a new one. */
export function useChatState(slug: string) {
  const sendsInFlight = ref(0)
  /** The service is still writing a reply to an earlier visit's message. */
  const isWriting = ref(false)
  const joined = shallowReactive<JoinedActions>({})
  let isLeft = false
  onScopeDispose(() => {
    isLeft = true
  })

  return {
    slug,
    ...useMessages(),
    ...useSafety((text) => joined.speakComfort?.(text)),
    character: reactive({ name: '', gender: '', avatar: '' }),
    /** There is no such character. */
    isUnknownCharacter: ref(false),

    /** The input row, while it is drawn. */
    input: shallowRef<{ focus: () => void; keepWriting: () => void } | null>(null),
    /** The hold-to-talk button replaces the text box. */
    isVoiceMode: ref(false),
    draft: ref(''),
    /** The addresses of uploaded pictures that wait for the next send. */
    attachments: shallowRef<string[]>([]),
    /** The message that the next one answers. */
    quote: shallowRef<SkillMessage['replyTo']>(),
    /** Sends ask the character to look through the whole conversation. */
    isHistoryMode: ref(false),
    /** The user's own sticker that goes out with the next send. */
    pendingStickerId: ref(''),

    sendsInFlight,
    isWriting,
    isTyping: computed(() => sendsInFlight.value > 0 || isWriting.value),
    /** What the service has written so far. */
    pendingText: ref(''),
    bigEvent: shallowRef<BigEvent>(),
    isCalling: ref(false),
    /** The voice that the service keeps for this character. */
    skillVoice: shallowRef<VoiceSetting>(),
    /** Address of the voice message that is playing. */
    playingAudio: ref(''),
    /** The user's avatar failed to load, so all messages show the initial instead. */
    hasUserAvatarFailed: ref(false),

    /** The history as the service answered it last, for the history panel. */
    historyList: shallowRef<SkillMessage[]>([]),
    /** Finished loads of the history. */
    loads: ref(0),
    fontSize: ref(14),
    /** The decoration that the user chose for all bubbles. */
    bubbleStyle: deviceStorage.text('bubbleStyle') ?? '',
    /** Replies of this character stay in one bubble. Undefined until the settings have been read. */
    isNoSplit: ref<boolean>(),

    joined,
    /** The screen was left: late responses must not change it. */
    isLeft: () => isLeft,
  }
}

export type ChatState = ReturnType<typeof useChatState>
