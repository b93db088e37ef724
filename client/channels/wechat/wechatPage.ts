/*
 * Creates the reactive state of the WeChat page and derives from it which character is meant and
 * whether its split switch is locked. The object returned is handed to the page's other functions,
 * which read and change the same state, so a change made by one shows in all.
 */
import { computed, reactive, watch } from 'vue'
import { wechatLoginOf, wechatStateOf } from '../../../contract/account/channels.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { useBindPage } from '../useBindPage.ts'

const HINT_MS = 2600

/** The state of the WeChat page, which its binding and its switches share. */
export function createWechatPage() {
  const page = useBindPage('wechat')
  const hintTimer = useTimeout()
  const wechat = reactive({
    state: wechatStateOf({}),
    isLoaded: false,
    login: wechatLoginOf({ phase: 'idle' }),
    verifyCode: '',
    splits: true,
    isSplitFixed: false,
    /** Null follows the app. */
    voice: null as boolean | null,
    isSavingVoice: false,
    voiceError: '',
    isPausing: false,
    pauseError: '',
    hint: '',
    isGuideOpen: false,
  })

  // Once an account is bound, its character counts; until then the one selected on the page does.
  const currentSlug = computed(() => (wechat.state.bound ? wechat.state.slug : page.selected))
  const isOfficial = computed(() =>
    page.roles.some(({ slug, official }) => official && slug === currentSlug.value),
  )
  const isSplitLocked = computed(() => isOfficial.value || wechat.isSplitFixed)

  function showHint(text: string) {
    wechat.hint = text
    hintTimer.start(HINT_MS, () => {
      wechat.hint = ''
    })
  }

  // Runs on a change of either value, not at creation, and waits until a bound character is known.
  watch([() => wechat.state.bound, () => wechat.state.slug], ([bound, slug]) => {
    if (bound && slug) page.showPanelTipOnce()
  })

  return { page, wechat, isOfficial, isSplitLocked, showHint }
}

export type WechatPage = ReturnType<typeof createWechatPage>
