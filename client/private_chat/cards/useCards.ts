/*
 * Turns what the user gives into messages of the private chat and starts the agent's answer to
 * each. A star card or gift is appended to the history first, and the resulting message goes to
 * runCardReply together with a matching instruction. Opening a card works the other way: the card
 * is handed to the giving state with a save function that writes the outcome back into the same
 * message. Songs bypass the history and lead to the music player.
 */
import { computed } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { MusicCard } from '../../../contract/chat/chat.ts'
import { textOf } from '../../../contract/fields.ts'
import {
  privateStarCard,
  type StarCard,
  type StarSent,
  starCardText,
} from '../../conversation/chatkit/coins/starCard.ts'
import { postReceipt, receiptKey } from '../../conversation/chatkit/coins/starReceipt.ts'
import type { GiftSent } from '../../conversation/chatkit/gifts/giftCard.ts'
import { useGiving } from '../../conversation/chatkit/useGiving.ts'
import { userStore } from '../../shell/stores/userStore.ts'
import type { PrivateMessage } from '../history/privateMessage.ts'
import type { ChatState } from '../useChatState.ts'
import { runCardReply } from './cardReply.ts'
import { giftInstruction, starInstruction } from './cardTexts.ts'

/** Transfers, red packets, gifts and songs. The chat kit's pages move the coins; here they become messages. */
export function useCards(chat: ChatState) {
  const { chatKey, agent, displayName, history, isClosed } = chat
  const router = useRouter()
  const queryName = textOf(useRoute().query.name)
  const giving = useGiving()

  function addStarMessage(sent: StarSent) {
    const star = privateStarCard(sent, chatKey, agent.value.name || '角色')
    const [card] = history.append({ role: 'user', content: starCardText(sent), star })
    // Neither call is awaited, so the transfer's receipt and the agent's answer proceed side by
    // side, and a slow receipt doesn't hold up the answer.
    if (card && star.kind === 'transfer') void handOver(card, star)
    void runCardReply(chat, card, starInstruction(star, userStore.username))
  }

  /** A transfer needs nobody to open it. One that couldn't be handed over waits for a tap, and says so. */
  async function handOver({ id, ts }: PrivateMessage, star: StarCard) {
    const { targetId = chatKey, amount = 0 } = star
    // The key is made from the message's own time, the target and the amount, so the same card
    // yields the same inputs each time. Without a successful receipt the card isn't marked as
    // opened.
    if (await postReceipt(targetId, amount, receiptKey(ts, targetId, amount)))
      history.update(id, { star: { ...star, opened: true } })
  }

  function addGiftMessage(sent: GiftSent) {
    if (!sent.text) return
    const [card] = history.append({ role: 'user', content: sent.text, giftBox: sent.card })
    void runCardReply(chat, card, giftInstruction(sent, userStore.username))
  }

  function openStarCard({ id, ts, star }: PrivateMessage) {
    if (!star) return
    // Cards rebuilt from storage may lack a target, and in a private chat that can only be the
    // chat itself.
    const targetId = star.targetId || chatKey
    const card = { ...star, targetId, targetName: star.targetName || agent.value.name || '角色' }
    const isTransfer = star.kind === 'transfer'
    // A copy, so changes to its top-level fields don't touch the message in the history before
    // save runs. A red packet is presented as a group packet with a count of 1 and one member.
    const rp = isTransfer ? { ...card } : { ...card, count: 1, members: [targetId] }
    // Reads rp when called, not when the card is opened. An empty result list doesn't overwrite
    // results that the message already had.
    const save = () =>
      history.update(id, {
        star: { ...card, opened: rp.opened, results: rp.results?.length ? rp.results : star.results },
      })
    giving.openedStar.value = { msg: { ts, rp, transfer: isTransfer, redpacket: !isTransfer }, save }
  }

  async function openMusicCard(card: MusicCard) {
    // Loaded at the first tap, so the chat doesn't need the music code in order to start.
    const { resolveSong } = await import('../../conversation/chatkit/music/findSong.ts')
    const { listenWithAgent } = await import('../../conversation/chatkit/music/listenWithAgent.ts')
    const song = await resolveSong(card)
    // The chat may have been closed during the awaits above; then neither the alert nor the change
    // of page should reach the user.
    if (isClosed()) return
    if (!song) return window.alert('这首歌现在没有可播的音源，换一首试试。')
    listenWithAgent(song, card, chatKey, agent.value)
    await router.push('/music-player')
  }

  return {
    giving,
    /** A stub is named by its id; the address may know better. */
    targetName: computed(() => (displayName.value === chatKey && queryName) || displayName.value),
    addStarMessage,
    addGiftMessage,
    openStarCard,
    openMusicCard,
  }
}
