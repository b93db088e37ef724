import { onMounted, ref, watch } from 'vue'
import { listOf, optionalNumber, recordOf, textOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { localDate, sleep } from '../../kit/time.ts'
import { useEvery } from '../../kit/useEvery.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { userStore } from '../../shell/stores/userStore.ts'
import { privateChatClient } from '../privateChatClient.ts'
import { proactiveClient } from '../proactive/proactiveClient.ts'
import type { ChatState } from '../useChatState.ts'
import { isProactive, isTimeToSpeak, proactiveCheckRequest } from './proactive.ts'

const CHECK_MS = 30_000
const PREVIEW_MS = 3000
const FOLLOW_UP_MS = 60_000
const FIRST_LOOK_MS = 800
const NEXT_LOOK_MS = 500
const MORE_LOOKS = 10

/** What the agent says unasked while the chat is open. Nothing here tells of a failure: the next occasion asks again. */
export function useUnprompted({ chatKey, agent, history, isReplying, editedId }: ChatState, greets: boolean) {
  const { messages } = history
  /** Shown as a preview before it becomes a message. */
  const proactiveLine = ref('')
  const greetingTimer = useTimeout()
  let isSwitchedOn = false
  let isChecking = false
  let lastActivityAt = Date.now()
  const isSpeaking = () => isReplying.value || proactiveLine.value !== ''

  watch(
    () => messages.value.length,
    () => {
      lastActivityAt = Date.now()
    },
  )

  async function loadProactiveSwitch() {
    try {
      isSwitchedOn = isProactive(await proactiveClient.status(), agent.value)
    } catch (failure) {
      console.warn('The proactive status could not be read', failure)
    }
  }

  /** The service has the words already, as the messages `written`. */
  const say = (content: string, written: unknown) =>
    history.append({
      role: 'assistant',
      content,
      proactive: true,
      instead: written ? listOf(written, optionalNumber) : undefined,
    })

  async function runProactiveCheck() {
    if (
      document.hidden ||
      !isSwitchedOn ||
      isChecking ||
      isSpeaking() ||
      !isTimeToSpeak(messages.value, Date.now() - lastActivityAt)
    )
      return
    isChecking = true
    const request = proactiveCheckRequest(agent.value, messages.value, userStore.username, lastActivityAt)
    const { triggered, content, written } = recordOf(
      await privateChatClient.proactiveLine(request).catch(() => undefined),
    )
    isChecking = false
    if (!triggered) return
    lastActivityAt = Date.now()
    proactiveLine.value = textOf(content)
    await sleep(PREVIEW_MS)
    if (proactiveLine.value) say(proactiveLine.value, written)
    proactiveLine.value = ''
  }

  async function requestDailyGreeting() {
    const dayKey = `pc_greet_day_${chatKey}` as const
    if (isSpeaking() || deviceStorage.text(dayKey) === localDate()) return
    const context = messages.value.slice(-8).map(({ id, role, content }) => ({ id, role, content }))
    const greeting = await privateChatClient
      .greeting({ slug: chatKey, context, knowsIds: true })
      .catch(() => undefined)
    const content = textOf(greeting?.msg).trim()
    // Another opening of the chat may have been greeted meanwhile
    if (!content || deviceStorage.text(dayKey) === localDate()) return
    say(content, greeting?.written)
    deviceStorage.setText(dayKey, localDate())
  }

  /** The greeting waits for the delivered messages, which it has to follow. */
  function greetWhenLoaded(looksLeft: number) {
    if (window.__backendHistoryLoaded) void requestDailyGreeting()
    else if (looksLeft > 0) greetingTimer.start(NEXT_LOOK_MS, () => greetWhenLoaded(looksLeft - 1))
  }

  /**
   * Fetches what was said or removed on other devices meanwhile. It waits for an edit, which stands in its row and may go
   * with it, and for the end of a reply that is arriving, which would stand there twice.
   */
  async function catchUp() {
    if (document.hidden || history.isArriving() || history.has(editedId.value)) return
    await history.loadPrivateHistory(agent.value.name)
  }

  async function pollFollowUp() {
    const { fired } = recordOf(await apiClient.getFollowup(chatKey).catch(() => undefined))
    await (fired ? history.loadPrivateHistory(agent.value.name) : catchUp())
  }

  useEvery(CHECK_MS, () => void runProactiveCheck())
  useEvery(FOLLOW_UP_MS, () => void pollFollowUp())
  onMounted(() => {
    if (greets) greetingTimer.start(FIRST_LOOK_MS, () => greetWhenLoaded(MORE_LOOKS))
  })

  return { proactiveLine, loadProactiveSwitch, catchUp }
}
