/*
 * Turns what the user gives or plays in a group chat into card messages, and reopens cards that
 * are already there. Choosing a member opens the matching sender or gift panel; what that reports
 * back becomes a message through `addCard`, which also asks the members to answer it shortly
 * afterwards. A transfer is then handed over at once, while a red packet stays closed until
 * somebody opens it. The chosen member is kept in two places, one for transfers and one for gifts
 * and takeout, and `receiver` picks between them.
 */
import { computed, ref } from 'vue'
import { useRouter } from 'vue-router'
import type { MusicCard } from '../../../../contract/chat/chat.ts'
import {
  groupRedPacketCard,
  groupStarCardText,
  groupStarKindOf,
  groupTransferCard,
  type StarSent,
} from '../../../conversation/chatkit/coins/starCard.ts'
import { postReceipt, receiptKey } from '../../../conversation/chatkit/coins/starReceipt.ts'
import { type GiftSent, groupGiftText } from '../../../conversation/chatkit/gifts/giftCard.ts'
import { listenWithAgent } from '../../../conversation/chatkit/music/listenWithAgent.ts'
import { useGiving } from '../../../conversation/chatkit/useGiving.ts'
import { useLatest } from '../../../kit/useLatest.ts'
import { agentStore } from '../../../shell/stores/agentStore.ts'
import { userStore } from '../../../shell/stores/userStore.ts'
import { showPageNotice } from '../../pageNotice.ts'
import type { GroupPage } from '../groupPage.ts'
import { type GroupChat, type GroupMessage, newMessage } from '../groupRecord.ts'
import { saveGroups } from '../groupStore.ts'
import { shownName, storedAgent } from '../members.ts'
import { giftPrompt, packetFromText, redPacketPrompt, transferFromText, transferPrompt } from './cardTexts.ts'

const ANSWER_AFTER_MS = 400

const owner = () => userStore.username || '群主'

/** Red packets, transfers, gifts, takeout and songs. The chat kit's pages do the paying. */
export function useCards(page: GroupPage) {
  const { currentGroup, transferTarget } = page
  const router = useRouter()
  const songSearch = useLatest()
  /** What the member chooser is open for. */
  const choosingFor = ref<'transfer' | 'gift' | 'takeout'>()
  const giving = useGiving()
  const giftTarget = ref('')

  /** A red packet goes to the whole group, everything else to the chosen member. */
  const receiver = computed(() => {
    // A red packet is tested first, so a member chosen earlier for a transfer or gift can't become
    // its receiver.
    if (giving.starSender.value === 'group_redpacket') return currentGroup.value
    const id = giving.giftTab.value ? giftTarget.value : transferTarget.value
    return { id, name: shownName(id) }
  })

  function chooseMember(id: string) {
    // The purpose is read before the chooser is closed, since closing clears it. A choice that
    // arrives while no chooser is open does nothing.
    const purpose = choosingFor.value
    choosingFor.value = undefined
    if (purpose === 'transfer') {
      transferTarget.value = id
      giving.openStarSender(purpose)
    } else if (purpose) {
      giftTarget.value = id
      giving.openGiftPanel(purpose)
    }
  }

  function addCard(group: GroupChat, card: Omit<GroupMessage, 'type' | 'timestamp'>, prompt: string) {
    // The timer is set before the message is added, but its callback can't run until this
    // synchronous code has finished, so the card is in place before the members are asked. The
    // group is passed along because another one may be open by then.
    setTimeout(() => page.requestCardAnswers(group, prompt), ANSWER_AFTER_MS)
    return page.addMessage(group, newMessage({ type: 'user', local: true, ...card }))
  }

  /** A transfer needs nobody to open it. One that couldn't be handed over waits for a tap, and says so. */
  async function handOver(message: GroupMessage) {
    const { targetId = '', amount = 0 } = message.rp ?? {}
    // The key is built from the message's time, the receiver and the amount, so the same card
    // yields the same key each time. Without a receipt `opened` stays false, which leaves the card
    // waiting.
    if (!(await postReceipt(targetId, amount, receiptKey(message.timestamp, targetId, amount)))) return
    // Replaces the payload instead of writing into it: messages are shallowly reactive, so only a
    // change of `rp` itself redraws the card.
    message.rp = { ...message.rp, opened: true }
    saveGroups()
  }

  function addStarCard(reported: StarSent) {
    const group = currentGroup.value
    if (!group) return
    // A count that is missing or 0 becomes 1, so that the card and the prompt name the same number
    // of shares.
    const sent = { ...reported, count: reported.count || 1 }
    if (sent.kind === 'transfer') {
      const name = shownName(transferTarget.value) || '角色'
      const rp = groupTransferCard(sent, transferTarget.value, name)
      const card = { text: groupStarCardText(sent, name), transfer: true, rp }
      void handOver(addCard(group, card, transferPrompt(owner(), name, sent)))
    } else {
      // The share of a deleted agent would be lost
      const members = group.memberIds.filter((id) => !agentStore.loaded || storedAgent(id))
      // Until the agent store has loaded, `members` holds everyone, because an unloaded list can't
      // tell who was deleted.
      const rp = groupRedPacketCard(sent, members)
      addCard(group, { text: groupStarCardText(sent), redpacket: true, rp }, redPacketPrompt(owner(), sent))
    }
  }

  function addGiftCard({ kind, text, card }: GiftSent) {
    const group = currentGroup.value
    if (!group || !text) return
    const name = shownName(giftTarget.value) || '角色'
    addCard(group, { text: groupGiftText(text, name), giftBox: card }, giftPrompt(owner(), name, kind))
  }

  function openStarCard(message: GroupMessage) {
    // Only a card without a payload gets one from its text. The result is kept on the message, so
    // a second opening finds the same object and its `opened` flag.
    message.rp ??=
      groupStarKindOf(message) === 'redpacket'
        ? packetFromText(message.text, currentGroup.value?.memberIds ?? [])
        : transferFromText(message.text, transferTarget.value)
    const { rp } = message
    giving.openedStar.value = {
      // Coins are credited under the message's time, so a card that is shown again books nothing twice
      msg: { ...message, ts: message.timestamp },
      save() {
        message.rp = { ...rp } // The opener writes into `rp` in place, which draws nothing
        saveGroups()
      },
    }
  }

  async function playMusicCard(card: MusicCard, agentId = '') {
    // Taken before the first wait, so that each new request makes the earlier ones outdated.
    const isLatest = songSearch.begin()
    const { resolveSong } = await import('../../../conversation/chatkit/music/findSong.ts')
    const song = await resolveSong(card)
    // Comes before the notice as well: a song that was overtaken by a later tap neither plays nor
    // reports that it can't be found.
    if (!isLatest()) return
    if (!song) return showPageNotice('这首歌现在没有可播的音源，换一首试试')
    listenWithAgent(song, card, agentId, storedAgent(agentId))
    await router.push('/music-player')
  }

  return {
    choosingFor,
    giving,
    receiver,
    chooseMember,
    addStarCard,
    addGiftCard,
    openStarCard,
    playMusicCard,
  }
}
