import {
  type WechatChannelState,
  type WechatLoginState,
  wechatLoginOf,
} from '../../../contract/account/channels.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { wechatClient } from '../channelClient.ts'
import { recordChannelConsent } from '../consent/consent.ts'
import { usePoll } from '../usePoll.ts'
import type { WechatPage } from './wechatPage.ts'

const pendingPhases = ['starting', 'wait', 'scaned', 'need_verifycode']

/** For calls after which the page goes on either way. */
const ignore = () => {}

/** Loading, logging in and unbinding. */
export function useWechatBinding({ page, wechat, isSplitLocked }: WechatPage) {
  const statePoll = usePoll(5000)
  const loginPoll = usePoll(1500)
  let hasShownSuccess = false

  const shown = () => [wechat.state.bound, wechat.state.slug, wechat.splits, wechat.voice].join()

  function takeState(state: WechatChannelState) {
    const before = shown()
    // The selection follows what another device has chosen, unless the user has picked someone else here
    if (page.selected && page.selected === wechat.state.slug) page.selected = state.slug || page.selected
    wechat.state = state
    wechat.isSplitFixed = state.split_locked
    wechat.splits = isSplitLocked.value || (state.split_messages ?? wechat.splits)
    if (state.voice_reply !== undefined) wechat.voice = state.voice_reply
    // What was called failed has happened, and only its answer was lost: a second tap would undo it
    if (shown() !== before) page.error = wechat.voiceError = ''
  }

  function takeLogin(login: WechatLoginState) {
    wechat.login = login
    page.countdown = login.remaining ?? page.countdown
    page.drawLoginQr(login.qrcode_img_content)
  }

  function pollState() {
    statePoll.start(wechatClient.state, (state) => {
      takeState(state)
      if (state.login && wechat.login.phase === 'idle') wechat.login = state.login
      if (!state.bound) statePoll.stop()
    })
  }

  const pollWechatBind = () =>
    loginPoll.start(
      () => wechatClient.bindStatus(),
      async ({ login, state }) => {
        takeLogin(login)
        if (state) wechat.state = state
        if (['confirmed', 'error', 'cancelled', 'idle'].includes(login.phase)) loginPoll.stop()
        if (login.phase !== 'confirmed') return
        page.error = ''
        await loadWechatState()
        page.isSuccessOpen ||= !hasShownSuccess
        hasShownSuccess = true
      },
    )

  async function loadWechatState() {
    try {
      const state = await wechatClient.state()
      takeState({
        ...state,
        split_messages: state.split_messages ?? true,
        voice_reply: state.voice_reply ?? null,
      })
      if (state.login) takeLogin(state.login)
      page.roles = await wechatClient.roles()
      // Also while not bound: the user may have left the page in order to scan the code that it shows again now
      if (pendingPhases.includes(wechat.login.phase)) pollWechatBind()
      if (!state.bound) {
        page.selected ||= (page.roles.find(({ official }) => official) ?? page.roles[0])?.slug ?? ''
        return
      }
      if (state.slug) page.selected = state.slug
      else page.isPicking = true
      pollState()
    } catch {
      page.error = '本地服务未响应'
    } finally {
      wechat.isLoaded = true
    }
  }

  function mayStart() {
    if (page.selected) return page.checkConsent()
    page.error = '先选一个角色'
    return false
  }

  async function startWechatBind() {
    if (page.isStarting || !mayStart()) return
    recordChannelConsent('wechat')
    page.isStarting = true
    page.error = ''
    page.clearQr()
    try {
      // Another device may have bound it: choosing a character would change who answers there
      if (!wechat.state.bound && (await wechatClient.state()).bound) return await loadWechatState()
      await wechatClient.saveRole(page.selected)
      await wechatClient.startBind()
      const askNow = pollWechatBind()
      await askNow()
    } catch {
      page.error = '出码失败，请重试'
    } finally {
      page.isStarting = false
    }
  }

  async function cancelWechatBind() {
    // Without an answer the code may still be good, and whoever has scanned it could bind: the next poll shows it again
    await wechatClient.cancelBind().then(loginPoll.stop, ignore)
    wechat.login = wechatLoginOf({ phase: 'cancelled' })
    page.clearQr()
  }

  async function submitVerifyCode() {
    page.error = ''
    try {
      await wechatClient.verify(wechat.verifyCode.trim())
      wechat.verifyCode = ''
    } catch {
      page.error = '提交失败'
    }
  }

  async function saveWechatRole() {
    page.error = ''
    if (!(await wechatClient.saveRole(page.selected).catch(() => false))) {
      page.error = '保存失败'
      return
    }
    await loadWechatState()
    page.isPicking = false
    page.showPanelTipOnce()
  }

  /** Checks first, so that the channel isn't unbound for a login that can't start. */
  async function reloginWechat() {
    if (!mayStart()) return
    const state = await wechatClient.state().catch(ignore)
    if (state) takeState(state)
    if (state?.bound && !state.stats.need_relogin) return // Another device has logged in again
    await wechatClient.unbind().catch(ignore)
    statePoll.stop()
    await loadWechatState()
    await startWechatBind()
  }

  async function unbindWechat(clearsHistory: boolean) {
    page.error = ''
    try {
      await wechatClient.unbind({ keep_history: !clearsHistory })
    } catch (failure) {
      page.error = `没能解绑，角色仍会在微信里回复：${failureText(failure, '连不上服务，请重试')}`
      return
    }
    statePoll.stop()
    loginPoll.stop()
    wechat.pauseError = ''
    page.countdown = 0
    page.clearQr()
    hasShownSuccess = false
    await loadWechatState()
  }

  return {
    loadWechatState,
    startWechatBind,
    cancelWechatBind,
    submitVerifyCode,
    saveWechatRole,
    reloginWechat,
    unbindWechat,
  }
}
