/*
 * Buys or fetches a role, saves it as one of the user's agents and opens the private chat with it.
 * A priced role taken over from a trial first goes through `askPaidDownload` and waits for
 * confirmation; `downloadRole` then reads the data, requests the download, saves the agent and
 * moves on to the chat. Trial lines wait in `handOff` in the meantime and are written into the
 * chat just before it opens. The steps share `paidRole`, the role awaiting confirmation, and
 * `isDownloading`, which admits one download at a time.
 */
import { ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import type { PlazaRole, PlazaRoleData } from '../../../contract/characters/plaza.ts'
import { type HistoryLine, idFromTime } from '../../../contract/chat/privateChat.ts'
import { listOf, numberOf, optionalNumber, recordOf, textOf } from '../../../contract/fields.ts'
import { creditsBalanceOf } from '../../../contract/money/moneyReplies.ts'
import { scalePicture, toDataUrl } from '../../kit/pictures.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { agentStore, isHiddenAgent } from '../../shell/stores/agentStore.ts'
import { privateChatKey } from '../../shell/stores/privateChats.ts'
import { refreshCredits } from '../../shell/stores/userStore.ts'
import { fetchBytes, fetchRoleData } from '../data/plazaClient.ts'
import { plazaAssetUrl } from '../data/roles.ts'
import type { PlazaTrialMessage } from '../data/storedRecords.ts'
import { historyOf } from '../trial/trialLines.ts'
import { agentFromRole } from './agentFromRole.ts'
import { useVoiceKeeping } from './useVoiceKeeping.ts'

const HANDED_LINES = 10
const TO_CHAT_MS = 400

export const isOwnedRole = ({ id }: { id: string }) => agentStore.getAgentById(id) !== null

const asItIs = async (picture: Blob) => picture
const asBackground = (picture: Blob) => scalePicture(picture, { side: 1280, quality: 0.8 })

/** The picture itself, which stays when the author replaces it or deletes the role; else its address. */
async function snapshotOf(address = '', drawn = asItIs): Promise<string> {
  // An empty address or a picture already held as data needs no request. Otherwise a failure in
  // fetching, scaling or converting falls back to the address, so a picture can't stop the save.
  if (!address || address.startsWith('data:')) return address
  return fetchBytes(address)
    .then(drawn)
    .then(toDataUrl)
    .catch(() => address)
}

/** A save would replace an agent of the same id, so a list that can't be loaded stops the download. */
async function isAmongAgents(id: string): Promise<boolean> {
  if (isHiddenAgent(id)) throw new Error('这个角色不能下载')
  const known = await agentStore.findAgent(id)
  if (!agentStore.loaded) throw new Error('没能读取你的角色列表，请稍后重试')
  return known !== null
}

/**
 * A charge is named first, so the text about owning the role appears only when nothing was
 * deducted.
 */
function downloadedText(name: string, { charged, already_owned }: Record<string, unknown>) {
  if (numberOf(charged) > 0) return `✅ 已下载「${name}」，扣除 ${numberOf(charged)} 积分`
  return already_owned ? `✅ 已拥有「${name}」，直接去聊` : `✅ 已下载「${name}」`
}

/** The trial lines that go along into the private chat. */
interface PendingTrialHandOff {
  id: string
  messages: HistoryLine[]
}

interface Page {
  changeRole: (id: string, fields: Partial<PlazaRole>) => void
  closeDetail: () => void
}

/** Makes a role one of the user's own characters and leads into the private chat with it. */
export function useDownload({ changeRole, closeDetail }: Page) {
  const router = useRouter()
  const voices = useVoiceKeeping()
  const isDownloading = ref(false)
  /** The role whose price is being confirmed. */
  const paidRole = shallowRef<PlazaRole>()
  const balanceText = ref<string>()
  const latestBalance = useLatest()
  const toChat = useTimeout()
  let handOff: PendingTrialHandOff | undefined

  function seedPrivateChat(id: string) {
    if (handOff?.id !== id) return
    const { messages } = handOff
    // Cleared before the checks below, so the lines are used once at most, even when the chat
    // turns out to have content.
    handOff = undefined
    const key = privateChatKey(id)
    // Only an empty chat is filled; an existing conversation is left alone.
    if (messages.length === 0 || listOf(deviceStorage.json(key)).length > 0) return
    const now = Date.now()
    const lines = messages.map((message, index) => {
      // The id is made from the time, so the lines are set one second apart: three lines get now,
      // now + 1000 and now + 2000, which also keeps their order.
      const ts = now + index * 1000
      // Without an id they would count as old copies of what another device has in this chat
      return { ...message, ts, id: idFromTime(ts) }
    })
    if (!deviceStorage.setJson(key, lines)) showToast('本机存储空间不足，试聊的内容没能带过来', 'error')
  }

  function goChatWithRole({ id, name = '', avatar }: { id: string; name?: string; avatar?: string }) {
    // Runs before the route changes, so the lines are already stored when the chat opens.
    seedPrivateChat(id)
    closeDetail()
    // The avatar travels in the route's query, where a data address could be huge, so data and
    // blob addresses are sent as empty.
    const address = /^(?:data|blob):/i.test(avatar ?? '') ? '' : plazaAssetUrl(avatar)
    void router.push({ path: '/private-chat', query: { agentId: id, name, avatar: address, noGreet: '1' } })
  }

  async function askPaidDownload(role: PlazaRole) {
    // Lines from a trial with another role must not wait through this purchase.
    if (handOff?.id !== role.id) handOff = undefined
    const isLatest = latestBalance.begin()
    paidRole.value = role
    // Undefined while the request runs; a failed one ends as '未知'. The check after the request
    // keeps the answer to an earlier question from overwriting a newer one.
    balanceText.value = undefined
    const balance = creditsBalanceOf(await apiClient.getCredits().catch(() => undefined))
    if (isLatest()) balanceText.value = balance?.credits.toFixed(1) ?? '未知'
  }

  async function saveAsAgent(role: PlazaRole, data: PlazaRoleData) {
    const agent = agentFromRole(role, data)
    // Started but not awaited: it may have to ask the user about a full shelf, and the agent
    // should be saved without waiting for that.
    const voiceKept = voices.keepRoleVoice(agent.voice, role.name)
    agent.avatarImage = await snapshotOf(agent.avatarImage ?? '')
    agent.chatBackground = await snapshotOf(agent.chatBackground, asBackground)
    const { status, error } = await agentStore.saveAgent(agent)
    if (status !== 'ok') throw new Error(error)
    // The promise is wrapped in an object because an async function that returned it directly
    // would wait for it, and with it for the user's answer.
    return { voiceKept }
  }

  /** The user has seen a lower price, so the new one has to be confirmed. */
  function takeNewPrice(role: PlazaRole) {
    changeRole(role.id, { price: role.price })
    void askPaidDownload(role)
  }

  async function downloadRole(role: PlazaRole) {
    if (isDownloading.value) return
    isDownloading.value = true
    // Says what a failure means for the credits: empty before the request, 'may be deducted' while
    // the reply is outstanding, empty again once it arrives, and 'deducted' after a confirmed
    // charge. The catch below appends it to the error.
    let paidNote = ''
    try {
      // A role that is already among the agents isn't requested or saved again; its chat just
      // opens.
      if (await isAmongAgents(role.id)) return goChatWithRole(role)
      // Read before the price is taken: without it there would be an empty character
      const data = await fetchRoleData(role)
      if (!data) throw new Error('这个角色的资料不见了')
      if (role.price > 0) paidNote = '（积分可能已扣，再次下载不会重复扣费）'
      // Sends the price the user has seen, so that a changed one can come back in the reply.
      const reply = recordOf(await apiClient.plazaDownload(role.id, role.price))
      paidNote = ''
      if (!reply.success) {
        const price = optionalNumber(reply.price)
        // Reopens the confirmation with the new price; the notice below is still shown.
        if (price !== undefined) takeNewPrice({ ...role, price })
        const shortage = `积分不足！需要 ${numberOf(reply.need_credits)} 积分，当前 ${numberOf(reply.credits)} 积分`
        return showToast(reply.need_credits ? shortage : textOf(reply.error) || '下载失败', 'error')
      }
      // Takes the service's count, or one more than the known count when the reply has none: 41
      // becomes 42.
      changeRole(role.id, { download_count: numberOf(reply.download_count, role.download_count + 1) })
      if (reply.charged) {
        paidNote = '（积分已扣，再次下载不会重复扣费）'
        void refreshCredits()
      }
      const { voiceKept } = await saveAsAgent(role, data)
      showToast(downloadedText(role.name, reply), 'success')
      closeDetail()
      // The chat opens 400 ms after the question about the voice is settled, so leaving the page
      // doesn't cut off the slot dialog.
      void voiceKept.then(() => toChat.start(TO_CHAT_MS, () => goChatWithRole(role)))
    } catch (failure) {
      showToast(`下载失败: ${failureText(failure, '未知错误')}${paidNote}`, 'error')
    } finally {
      isDownloading.value = false
    }
  }

  return {
    voices,
    isDownloading,
    paidRole,
    balanceText,
    goChatWithRole,
    askPaidDownload,
    downloadRole,
    takeRoleToChat(role: PlazaRole, lines: PlazaTrialMessage[]) {
      // Set before the branch, since `goChatWithRole` uses it at once for an owned role. Only the
      // last 10 lines go along.
      handOff = { id: role.id, messages: historyOf(lines).slice(-HANDED_LINES) }
      if (isOwnedRole(role)) goChatWithRole(role)
      else void (role.price > 0 ? askPaidDownload(role) : downloadRole(role))
    },
    cancelPaidDownload() {
      paidRole.value = undefined
      // Otherwise a later free download of the same role would bring in the lines of the abandoned
      // trial.
      handOff = undefined
    },
    confirmPaidDownload() {
      const role = paidRole.value
      // Cleared before the download starts, because `downloadRole` may set it again when the price
      // has changed.
      paidRole.value = undefined
      if (role) void downloadRole(role)
    },
  }
}
