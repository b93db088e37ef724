/*
 * Holds the user's chat cards, fetched separately as a status and as a bag, with the state of the
 * dialogs around them. Each successful fetch stamps its own `readAt`. Activating a card sends the
 * write, then reads the bag and the status again and refreshes the balance through the given
 * callback.
 */
import { ref, shallowRef } from 'vue'
import { type ChatCard, chatCardOf, chatCardStatusOf } from '../../../contract/chat/chatCards.ts'
import { listOf, optionalText } from '../../../contract/fields.ts'
import { useBriefly } from '../../kit/useBriefly.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { accepted, cloud, post, read } from '../requests.ts'
import { useInFlight } from '../useInFlight.ts'

const HIGHLIGHT_MS = 2200
interface ReceivedCard {
  form: 'claim' | 'exchange'
  name: string
  hint: string
}

/** The user's chat cards. `readAt` is where the countdowns of hour cards start. */
export function useChatCards(loadBalance: () => Promise<void>) {
  const status = shallowRef({ ...chatCardStatusOf(), readAt: 0 })
  const bag = shallowRef({ cards: [] as ChatCard[], readAt: 0 })
  const isBagOpen = ref(false)
  /** False while an opened bag is still being fetched: a card that was just bought may be in it. */
  const isBagRead = ref(false)
  const isExpiredOpen = ref(false)
  /** The card that the success dialog shows. */
  const received = shallowRef<ReceivedCard>()
  const [justActivated, highlight] = useBriefly<ChatCard['id'] | undefined>(undefined, HIGHLIGHT_MS)
  const activating = useInFlight()

  async function loadChatCardStatus() {
    const reply = await read(cloud('/api/activities/chatcard-status'), '获取畅聊卡状态失败:')
    // A failed read keeps the old status together with its old `readAt`, so a running countdown
    // stays right.
    if (reply) status.value = { ...chatCardStatusOf(reply), readAt: Date.now() }
  }

  async function loadBag() {
    const reply = await read(cloud('/api/activities/chatcard/my-cards'), '获取畅聊卡失败:')
    // A reply without `success` leaves the old cards in place but is still returned, so
    // `openCardBag` empties the bag only when no reply came.
    if (reply?.success) bag.value = { cards: listOf(reply.cards, chatCardOf), readAt: Date.now() }
    return reply
  }

  async function openCardBag() {
    isBagOpen.value = true
    isExpiredOpen.value = false
    isBagRead.value = false
    if (!(await loadBag())) bag.value = { cards: [], readAt: Date.now() }
    isBagRead.value = true
  }

  // The card's id is the key of the run, so `isBusyWith` can tell which card is being activated.
  const activateChatCard = ({ id }: ChatCard) =>
    activating.run(async () => {
      const reply = await accepted(
        post('makes', cloud('/api/activities/chatcard/activate'), { card_id: id }),
        '启用失败',
      )
      // It may run all the same, or on another device
      if (!reply) return void Promise.all([loadBag(), loadChatCardStatus()])
      const tip = optionalText(reply.merged_tip)
      showToast(`🎟️ 畅聊卡已启用${tip ? `（${tip}）` : ''}`, 'success')
      highlight(id)
      // Awaited inside the run, so further activations are ignored until the bag has been read
      // again; the two refreshes after it hold nothing up.
      await openCardBag()
      void loadChatCardStatus()
      void loadBalance()
    }, id)

  return {
    status,
    bag,
    isBagOpen,
    isBagRead,
    isExpiredOpen,
    received,
    justActivated,
    activating,
    loadChatCardStatus,
    openCardBag,
    activateChatCard,
  }
}

export type ChatCards = ReturnType<typeof useChatCards>
