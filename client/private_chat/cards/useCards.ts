import { computed, ref, shallowRef } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { MusicCard } from '../../../contract/chat.ts'
import { textOf } from '../../../contract/fields.ts'
import {
  privateStarCard,
  type StarCard,
  type StarMessage,
  type StarSent,
  starCardText,
} from '../../conversation/chatkit/coins/starCard.ts'
import type { GiftSent } from '../../conversation/chatkit/gifts/giftCard.ts'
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
  const starSender = ref<'transfer' | 'redpacket'>()
  const giftTab = ref<'gift' | 'takeout'>()
  /** The card in the opener. `save` stores what the opener has written into `msg`. */
  const openedStar = shallowRef<{ msg: StarMessage; save: () => void }>()

  const requestStarReply = (star: StarCard) => runCardReply(chat, starInstruction(star, userStore.username))
  const requestGiftReply = (sent: GiftSent) => runCardReply(chat, giftInstruction(sent, userStore.username))

  function addStarMessage(sent: StarSent) {
    const star = privateStarCard(sent, chatKey, agent.value.name || '角色')
    history.append({ role: 'user', content: starCardText(sent), star })
    void requestStarReply(star)
  }

  function addGiftMessage(sent: GiftSent) {
    if (!sent.text) return
    history.append({ role: 'user', content: sent.text, giftBox: sent.card })
    void requestGiftReply(sent)
  }

  function openStarCard({ id, ts, star }: PrivateMessage) {
    if (!star) return
    const targetId = star.targetId || chatKey
    const card = { ...star, targetId, targetName: star.targetName || agent.value.name || '角色' }
    const isTransfer = star.kind === 'transfer'
    const rp = isTransfer ? { ...card, opened: true } : { ...card, count: 1, members: [targetId] }
    const save = () =>
      history.update(id, {
        star: { ...card, opened: true, results: rp.results?.length ? rp.results : star.results },
      })
    openedStar.value = { msg: { ts, rp, transfer: isTransfer, redpacket: !isTransfer }, save }
  }

  async function openMusicCard(card: MusicCard) {
    const { resolveSong } = await import('../../conversation/chatkit/music/findSong.ts')
    const { musicSession } = await import('../../shell/stores/musicSession.ts')
    const song = await resolveSong(card)
    if (isClosed()) return
    if (!song) return window.alert('这首歌现在没有可播的音源，换一首试试。')
    const { name, avatarImage, emoji } = agent.value
    musicSession.startSession({
      sessionId: `ms${Date.now()}`,
      songTitle: song.title || card.title || '未知歌曲',
      songArtist: song.artist || card.artist,
      songUrl: '',
      songCover: song.cover || card.cover,
      songId: song.id,
      songPlatform: song.platform,
      platform: song.platform,
      queue: [song],
      queueIndex: 0,
      sourceType: 'agent',
      sourceId: chatKey,
      sourceName: name || 'AI',
      sourceAvatar: avatarImage ?? '',
      sourceEmoji: emoji || '🤖',
      userAvatar: userStore.avatarUrl,
    })
    await router.push('/music-player')
  }

  return {
    starSender,
    giftTab,
    openedStar,
    /** A stub is named by its id; the address may know better. */
    targetName: computed(() => (displayName.value === chatKey && queryName) || displayName.value),
    openStarSender(kind: 'transfer' | 'redpacket') {
      starSender.value = kind
    },
    openGiftPanel(tab: 'gift' | 'takeout') {
      giftTab.value = tab
    },
    addStarMessage,
    addGiftMessage,
    openStarCard,
    openMusicCard,
  }
}
