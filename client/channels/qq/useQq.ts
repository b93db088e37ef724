import { computed, type InjectionKey, inject, provide, reactive, watch } from 'vue'
import { QQ_AGENT_PREFIX, QQ_CODE_SECONDS, qqStateOf } from '../../../contract/channels.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { autoReadStore } from '../../shell/stores/autoRead.ts'
import { qqClient } from '../channelClient.ts'
import { recordChannelConsent } from '../consent/consent.ts'
import { useBindPage } from '../useBindPage.ts'
import { usePoll } from '../usePoll.ts'

const agentIdOf = (slug: string) =>
  slug.startsWith(QQ_AGENT_PREFIX) ? slug.slice(QQ_AGENT_PREFIX.length) : ''

function createQq() {
  const page = useBindPage('qq')
  const statePoll = usePoll(5000)
  const bindPoll = usePoll(2500)
  const qq = reactive({
    state: qqStateOf({}),
    isLoaded: false,
    code: '',
    bindStatus: 'waiting',
    isSaving: false,
    speaks: false,
  })
  const agentId = computed(() => agentIdOf(qq.state.roleId))

  /** Runs a write, whose failure becomes the page's error text. */
  async function attempt(write: () => Promise<void>) {
    page.error = ''
    try {
      await write()
    } catch (failure) {
      page.error = failure instanceof Error ? failure.message : String(failure)
    }
  }

  async function loadQqState() {
    try {
      qq.state = await qqClient.state()
      if (!qq.state.bound) return
      page.roles = await qqClient.roles()
      page.selected = qq.state.roleId
      if (qq.state.roleId) page.showPanelTipOnce()
      statePoll.start(qqClient.state, (state) => {
        qq.state = state
      })
    } catch {
      page.error = '本地服务未响应'
    } finally {
      qq.isLoaded = true
    }
  }

  function dropCode() {
    bindPoll.stop()
    qq.code = ''
    page.countdown = 0
    page.clearQr()
  }

  function pollQqBind(sessionId: string) {
    bindPoll.start(
      () => qqClient.bindStatus(sessionId),
      async (status) => {
        qq.bindStatus = status
        if (status !== 'success' && status !== 'expired') return
        dropCode()
        if (status === 'expired') return startQqBind()
        await loadQqState()
        page.isSuccessOpen = true
      },
    )
  }

  async function startQqBind() {
    if (page.isStarting || !page.checkConsent()) return
    recordChannelConsent('qq')
    page.isStarting = true
    await attempt(async () => {
      const { qrUrl, sessionId } = await qqClient.startBind()
      qq.code = qrUrl
      page.drawLoginQr(qrUrl)
      qq.bindStatus = 'waiting'
      page.countdown = QQ_CODE_SECONDS
      pollQqBind(sessionId)
    })
    page.isStarting = false
  }

  async function saveQqRole() {
    const slug = page.selected
    qq.isSaving = true
    await attempt(async () => {
      await qqClient.saveRole(slug, autoReadStore.isAutoRead(agentIdOf(slug) || slug))
      await loadQqState()
      page.isPicking = false
      page.showPanelTipOnce()
      showToast('角色已保存，下次发消息生效。', 'success')
    })
    qq.isSaving = false
  }

  async function saveAutoRead(autoRead: boolean) {
    await qqClient.saveRole(qq.state.roleId, autoRead)
    qq.state.autoRead = autoRead
  }

  function syncQqAutoRead() {
    qq.speaks = autoReadStore.isAutoRead(agentId.value)
    // After a failure the next visit tries again
    if (agentId.value && qq.speaks !== qq.state.autoRead) saveAutoRead(qq.speaks).catch(() => {})
  }

  const toggleQqVoice = () =>
    attempt(async () => {
      const speaks = !qq.speaks
      qq.speaks = speaks
      autoReadStore.setAutoReadFor(agentId.value, speaks)
      await saveAutoRead(speaks)
      showToast(speaks ? '已开启语音回复' : '已关闭语音回复', 'success')
    })

  const toggleQqSplit = () =>
    attempt(async () => {
      const saved = await qqClient.saveSplit(!qq.state.noSplit)
      Object.assign(qq.state, saved)
    })

  function rebindQq() {
    dropCode()
    return startQqBind()
  }

  const disconnectQq = () =>
    attempt(async () => {
      await qqClient.unbind()
      statePoll.stop()
      qq.state = qqStateOf({})
      showToast('已断开', 'info')
    })

  watch([() => qq.state.bound, () => qq.state.roleId], ([bound, roleId]) => {
    if (bound && roleId) page.showPanelTipOnce()
  })
  watch(agentId, syncQqAutoRead)
  void loadQqState()

  return {
    page,
    qq,
    agentId,
    startQqBind,
    dropCode,
    saveQqRole,
    toggleQqVoice,
    toggleQqSplit,
    rebindQq,
    disconnectQq,
  }
}

type Qq = ReturnType<typeof createQq>
const key: InjectionKey<Qq> = Symbol('qq')

export function provideQq() {
  const qq = createQq()
  provide(key, qq)
  return qq
}

export const useQq = () => inject(key) as Qq
