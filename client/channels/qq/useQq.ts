/*
 * Binds a QQ account to a character and changes its role, voice and split settings. `createQq`
 * joins the state shared by both channels' pages with its own `qq` state and two polls, and
 * `provideQq` hands that one instance to the components below. Loading starts at once, and a bound
 * channel is then asked for its state every 5 seconds. A bind draws a code and asks every 2.5
 * seconds whether it was used; success reloads the state, and expiry fetches a new code. Failures
 * end up in `page.error`, which a change of the state clears.
 */
import { computed, type InjectionKey, inject, provide, reactive, watch } from 'vue'
import { QQ_AGENT_PREFIX, QQ_CODE_SECONDS, qqStateOf } from '../../../contract/account/channels.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { autoReadStore } from '../../shell/stores/autoRead.ts'
import { qqClient } from '../channelClient.ts'
import { recordChannelConsent } from '../consent/consent.ts'
import { useBindPage } from '../useBindPage.ts'
import { usePoll } from '../usePoll.ts'

/**
 * Gives "" for a slug without the prefix, so a caller that needs a name in either case falls back
 * to the slug itself.
 */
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
  })
  const agentId = computed(() => agentIdOf(qq.state.roleId))

  /** Runs a write, whose failure becomes the page's error text. */
  async function attempt(write: () => Promise<void>) {
    page.error = ''
    try {
      await write()
    } catch (failure) {
      page.error = failureText(failure, '连不上服务，请稍后重试')
    }
  }

  async function loadQqState() {
    try {
      qq.state = await qqClient.state()
      // Without a binding there are no roles to load and nothing to poll; `finally` still marks
      // the page as loaded.
      if (!qq.state.bound) return
      page.roles = await qqClient.roles()
      page.selected = qq.state.roleId
      if (qq.state.roleId) page.showPanelTipOnce()
      // Replaces the poll of an earlier load, so reloading doesn't pile up timers. Answers go to
      // `qq.state` alone: a choice that the user is making in `page.selected` stays.
      statePoll.start(qqClient.state, (state) => {
        qq.state = state
      })
    } catch {
      page.error = '本地服务未响应'
    } finally {
      qq.isLoaded = true
    }
  }

  // The poll stops first, so that an answer still on its way can't act on a code that is gone.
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
        // Has to come before the next await. Requests can overlap, and the stop makes the poll
        // discard a second "success" or "expired", which would reload or start a bind twice.
        dropCode()
        if (status === 'expired') return startQqBind()
        await loadQqState()
        page.isSuccessOpen = true
      },
    )
  }

  async function startQqBind() {
    // `isStarting` keeps a second tap from asking for another code while the first request is
    // running.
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
    // Read once, because the user can pick someone else while the requests below are running.
    const slug = page.selected
    const character = agentIdOf(slug) || slug
    qq.isSaving = true
    await attempt(async () => {
      // Speech costs credits: another device may have switched it off
      await autoReadStore.hydrateFromBackend(character)
      await qqClient.saveRole(slug, autoReadStore.isAutoRead(character))
      await loadQqState()
      page.isPicking = false
      page.showPanelTipOnce()
      showToast('角色已保存，下次发消息生效。', 'success')
    })
    qq.isSaving = false
  }

  /** The service's setting is the true one. Opening the page changes nothing: speech costs credits. */
  async function saveQqVoice(speaks: boolean) {
    page.error = ''
    try {
      const { roleId } = await qqClient.state()
      // The character goes along with the switch, which must not take back what another device has chosen
      if (roleId !== qq.state.roleId) {
        await loadQqState()
        return showToast('角色刚在别处换过，看看再切换', 'info')
      }
      await qqClient.saveRole(roleId, speaks)
    } catch (failure) {
      const text = speaks ? '没能开启语音回复，现在仍发文字' : '没能关闭语音回复，现在仍发语音条'
      page.error = `${text}：${failureText(failure, '连不上服务，请重试')}`
      return
    }
    // Changed only after the service has accepted it, so a failure leaves the switch where it was.
    qq.state.autoRead = speaks
    autoReadStore.setAutoReadFor(agentId.value, speaks)
    showToast(speaks ? '已开启语音回复' : '已关闭语音回复', 'success')
  }

  const toggleQqSplit = () =>
    attempt(async () => {
      const saved = await qqClient.saveSplit(!qq.state.noSplit)
      // Merged, not replaced: fields that the answer lacks keep their values.
      Object.assign(qq.state, saved)
    })

  function rebindQq() {
    dropCode()
    return startQqBind()
  }

  const disconnectQq = () =>
    attempt(async () => {
      await qqClient.unbind()
      // Stopped before the reset, or a late answer could show the channel as bound again. If
      // unbinding fails, neither line runs and polling goes on.
      statePoll.stop()
      qq.state = qqStateOf({})
      showToast('已断开', 'info')
    })

  watch([() => qq.state.bound, () => qq.state.roleId], ([bound, roleId]) => {
    if (bound && roleId) page.showPanelTipOnce()
  })
  // A change whose answer was lost is called failed until the state shows it
  watch(
    () => [qq.state.bound, qq.state.roleId, qq.state.noSplit, qq.state.autoRead].join(),
    () => {
      // The watched values are joined into one string, so a poll that brings a new but equal state
      // doesn't wipe an error that the user still has to read.
      page.error = ''
    },
  )
  void loadQqState()

  return {
    page,
    qq,
    agentId,
    startQqBind,
    dropCode,
    saveQqRole,
    saveQqVoice,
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

/**
 * Needs `provideQq` in a component further up; without it the cast hides an undefined.
 */
export const useQq = () => inject(key) as Qq
