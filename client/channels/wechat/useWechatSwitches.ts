/*
 * Turns taps on the WeChat page into service calls and writes progress, results and errors into
 * the reactive state shared with the rest of the page. Pausing changes that state only with the
 * answer, while the split and voice switches show the new value at once and go back when saving
 * fails. A character whose splitting is locked gets a hint instead of a request.
 */
import { watch } from 'vue'
import { wechatClient } from '../channelClient.ts'
import type { WechatPage } from './wechatPage.ts'

/** How the channel replies, and the test message. */
export function useWechatSwitches(
  { page, wechat, isOfficial, isSplitLocked, showHint }: WechatPage,
  reload: () => Promise<void>,
) {
  async function toggleWechatPause() {
    // One call at a time: the target is the opposite of the present state, so overlapping taps
    // could cross.
    if (wechat.isPausing) return
    const paused = !wechat.state.paused
    wechat.isPausing = true
    wechat.pauseError = ''
    try {
      const { isDone, error, state } = await wechatClient.pause(paused)
      // The reported state counts even when the change was not done; only a done one also reloads
      // the page.
      if (state) wechat.state = state
      if (isDone) await reload()
      else wechat.pauseError = error || '操作失败'
    } catch {
      wechat.pauseError = paused ? '暂停失败，请重试' : '恢复失败，请重试'
    } finally {
      wechat.isPausing = false
    }
  }

  // Also when only the answer was lost: a second tap would undo what it asked for
  watch(
    () => wechat.state.paused,
    () => {
      wechat.pauseError = ''
    },
  )

  async function saveWechatSplit(isOn: boolean) {
    if (isSplitLocked.value) {
      wechat.splits = true
      return showHint(
        isOfficial.value
          ? `官方角色「${wechat.state.role_name || '云'}」跟 App 里一样一条条发，这个开关是官方定好的`
          : '这个角色的分段发送被固定了，暂时改不了',
      )
    }
    page.error = ''
    wechat.splits = isOn
    try {
      // The answer wins over the tapped value, and isLocked can lock the switch from now on
      // through isSplitLocked.
      const { splits, isLocked } = await wechatClient.saveSplit(isOn)
      wechat.splits = splits
      wechat.isSplitFixed = isLocked
    } catch {
      wechat.splits = !isOn
      page.error = '保存失败'
    }
  }

  watch(isOfficial, async (official) => {
    // When the read fails, the switch keeps the value it has by then.
    wechat.splits = official ? false : await wechatClient.splits().catch(() => wechat.splits)
  })

  async function saveVoice(voice: boolean | null, hint: string) {
    // Kept for the catch, because the new value is on the screen before it is saved.
    const before = wechat.voice
    wechat.voice = voice
    wechat.isSavingVoice = true
    wechat.voiceError = ''
    try {
      // The switch was tapped for the character on the screen: speech costs credits
      if ((await wechatClient.state()).slug !== wechat.state.slug) {
        await reload()
        return showHint('角色刚在别处换过，看看再切换')
      }
      wechat.voice = await wechatClient.saveVoice(voice)
      showHint(hint)
    } catch {
      wechat.voice = before
      wechat.voiceError = '保存失败，请重试'
    } finally {
      wechat.isSavingVoice = false
    }
  }

  async function sendWechatTest() {
    // A rejected call becomes undefined and so ends in the general error text.
    const answer = await wechatClient.test().catch(() => undefined)
    page.error = answer?.isSent ? '' : answer?.error || '发送失败'
    if (answer?.isSent) showHint('测试消息已发出，去微信看看')
  }

  return {
    toggleWechatPause,
    saveWechatSplit,
    saveWechatVoice: (isOn: boolean) =>
      saveVoice(isOn, isOn ? '她下次回话就用语音了（微信里是音频文件）' : '她下次回话用文字'),
    resetWechatVoice: () => saveVoice(null, '改回默认了：跟着 App 里的自动朗读走'),
    sendWechatTest,
  }
}
