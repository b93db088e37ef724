import { computed, onScopeDispose, ref, shallowReactive, shallowRef } from 'vue'
import { type Agent, displayedAgent } from '../../contract/characters/agent.ts'
import type { BigEvent } from '../../contract/characters/life.ts'
import type { PrivateChatRequest } from '../../contract/chat/privateChat.ts'
import { useSafety } from '../conversation/chatkit/safety/useSafety.ts'
import { useMessageWindow } from '../conversation/chatkit/window/useMessageWindow.ts'
import { deviceStorage } from '../kit/storage.ts'
import { useBriefly } from '../kit/useBriefly.ts'
import { agentStore } from '../shell/stores/agentStore.ts'
import { userStore } from '../shell/stores/userStore.ts'
import { historyText } from './cards/cardTexts.ts'
import { privateHistoryOf } from './history/historyStore.ts'
import type { PrivateMessage } from './history/privateMessage.ts'
import { buildDisplayRows, type DisplayRow } from './list/displayRows.ts'
import { useShortAddress } from './useShortAddress.ts'

const MARK_MS = 1400

/** Hooks that optional features of the screen fill in. A missing hook does nothing. */
export interface Joined {
  openLifePanel?: () => void
  openVoiceCall?: () => void
  openVoiceAssign?: () => void
  /** A safety notice has come: ends an open call and speaks these words. */
  interruptCall?: (words?: string) => void
  tapBubble?: (row: DisplayRow) => void
}

interface TextBox {
  box: HTMLTextAreaElement | null
  focus: () => void
  keepWriting: () => void
}

/** The state of one opening of the chat. `arrived` may be a partial agent record. */
export function useChatState(arrived: Agent) {
  const chatKey = arrived.id
  const record = computed(() => ({ ...arrived, ...agentStore.getAgentById(chatKey) }))
  const agent = computed(() => displayedAgent(record.value))
  const history = privateHistoryOf(chatKey)
  /** Undefined until the settings have been read, like `isOneBubble`. */
  const splitsActions = ref<boolean>()
  const rows = computed(() => buildDisplayRows(history.messages.value, splitsActions.value === true))
  const view = useMessageWindow(
    () => rows.value,
    ({ key }) => key,
  )
  const joined = shallowReactive<Joined>({})
  const [foundRow, markRow] = useBriefly<DisplayRow['key']>('', MARK_MS)
  let isClosed = false
  onScopeDispose(() => {
    isClosed = true
  })

  async function comfort(words: string) {
    const { speakComfort } = await import('./tools/comfortVoice.ts')
    await speakComfort(agent.value, words, () => !isClosed)
  }

  return {
    chatKey,
    agent,
    agentPicture: useShortAddress(() => agent.value.avatarImage ?? ''),
    displayName: computed(() => agent.value.remark || agent.value.name || 'ta'),
    history,
    rows,
    view,
    scrollToEnd: () => view.scrollToLatest(true),
    isClosed: () => isClosed,
    joined,

    /** The bubble decoration chosen in the skill chat. */
    decoration: deviceStorage.text('bubbleStyle') ?? '',
    splitsActions,
    isOneBubble: ref<boolean>(),

    input: shallowRef<TextBox | null>(null),
    draft: ref(''),
    quote: shallowRef<PrivateMessage['replyTo']>(),
    pendingImages: shallowRef<string[]>([]),
    pendingStickerId: ref(''),
    /** Set by the voice feature: the hold-to-talk button replaces the text box, or a call is open. */
    isVoiceInput: ref(false),
    isCalling: ref(false),

    isReplying: ref(false),
    /** Reply text that isn't a bubble yet, or the notice of a retry. */
    pendingText: ref(''),
    failureText: ref(''),
    bigEvent: shallowRef<BigEvent>(),
    safety: useSafety((words) => void comfort(words).catch(console.warn)),

    isMemoryOpen: ref(false),
    isSearchOpen: ref(false),
    foundRow,
    /** Brings a row into view and marks it for a moment. */
    showRow({ key }: DisplayRow) {
      void view.glideToIndex(rows.value.findIndex((row) => row.key === key))
      markRow(key)
    },
    /** The id of the message that is being edited. */
    editedId: ref<number>(),

    /** What every request for a reply holds, with the last `count` messages but the one that is sent `again`. */
    requestFor: (message: string, count: number, again?: number): PrivateChatRequest => ({
      agent: record.value,
      message,
      history: history.messages.value
        .filter(({ id, isUnsent }) => !isUnsent && id !== again)
        .slice(-count)
        .map((earlier) => ({
          id: earlier.id,
          role: earlier.role,
          content: historyText(earlier, userStore.username),
        })),
      userName: userStore.username,
      userAvatar: userStore.avatarUrl,
    }),
  }
}

export type ChatState = ReturnType<typeof useChatState>
