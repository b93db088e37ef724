import { computed, type InjectionKey, onScopeDispose, provide, type Ref, reactive, ref } from 'vue'
import { injected } from '../../kit/injected.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { showToast } from '../notices/notices.ts'
import { failureText } from '../requests/replies.ts'
import { askAccount } from './accountCalls.ts'
import { finishLogin, type LoggedIn, type NewLogin } from './finishLogin.ts'

const AGREED_KEY = 'rerev_tos_agreed'
const CODE_PAUSE_S = 60

const unreachable = (failure: unknown) => `无法连接服务器：${failureText(failure, '请检查网络')}`

/** What all forms of the login page share. */
function createLoginPage(done: (login: LoggedIn) => void) {
  const form = reactive({
    nickname: '',
    phone: '',
    email: '',
    code: '',
    password: '',
    repeated: '',
    inviteCode: '',
    isRemembered: true,
  })
  /** The error shown under each field. */
  const errors = reactive({ nickname: '', phone: '', email: '', password: '', repeated: '' })
  /** The line under the form: what went wrong, else good news. */
  const message = ref('')
  const notice = ref('')
  const isBusy = ref(false)

  const agreed = ref(deviceStorage.text(AGREED_KEY) === '1')
  const hasAgreed = computed({
    get: () => agreed.value,
    set(now) {
      agreed.value = now
      if (now) deviceStorage.setText(AGREED_KEY, '1')
      else deviceStorage.remove(AGREED_KEY)
    },
  })

  /** Switching forms clears the code and the error, since both belong to one form. */
  function turn({ keepsCode = false } = {}) {
    message.value = ''
    notice.value = ''
    if (!keepsCode) form.code = ''
    Object.assign(errors, { nickname: '', phone: '', email: '', password: '', repeated: '' })
  }

  /** Runs a form's action, one at a time; a network failure is shown under the form. */
  async function attempt(work: () => Promise<void>, busy = isBusy) {
    if (busy.value) return
    message.value = ''
    notice.value = ''
    busy.value = true
    try {
      await work()
    } catch (failure) {
      message.value = unreachable(failure)
    } finally {
      busy.value = false
    }
  }

  /** The same for a login attempt, which needs the user's agreement first. */
  async function enter(work: () => Promise<void>, busy = isBusy) {
    if (hasAgreed.value) return attempt(work, busy)
    message.value = '请先阅读并同意《用户服务协议》和《隐私政策》'
    showToast('请先阅读并同意用户协议和隐私政策', 'info')
  }

  async function finish(login: NewLogin, text: string) {
    const loggedIn = await finishLogin(login)
    showToast(text, 'success')
    done(loggedIn)
  }

  const codes = useCodes(message, notice)
  return { form, errors, message, notice, isBusy, hasAgreed, turn, attempt, enter, finish, codes }
}

/** Codes by text message and e-mail. All buttons of the page wait together after one was sent. */
function useCodes(message: Ref<string>, notice: Ref<string>) {
  const isSending = ref(false)
  const secondsLeft = ref(0)
  let timer: ReturnType<typeof setInterval> | undefined
  onScopeDispose(() => clearInterval(timer))

  function wait() {
    const end = Date.now() + CODE_PAUSE_S * 1000
    secondsLeft.value = CODE_PAUSE_S
    clearInterval(timer)
    timer = setInterval(() => {
      secondsLeft.value = Math.max(0, Math.ceil((end - Date.now()) / 1000))
      if (secondsLeft.value === 0) clearInterval(timer)
    }, 1000)
  }

  /** True when the code is on its way. */
  async function send(path: 'send-code' | 'send-email-code', body: object): Promise<boolean> {
    message.value = ''
    notice.value = ''
    isSending.value = true
    try {
      const reply = await askAccount(path, body)
      if (reply.success) wait()
      else message.value = reply.error || '发送验证码失败'
      return reply.success
    } catch (failure) {
      message.value = unreachable(failure)
      return false
    } finally {
      isSending.value = false
    }
  }

  async function sendSms(phone: string) {
    if (await send('send-code', { phone })) notice.value = '验证码已发送'
  }

  return { isSending, secondsLeft, send, sendSms }
}

export type LoginPage = ReturnType<typeof createLoginPage>

const key: InjectionKey<LoginPage> = Symbol('login page')

export function provideLoginPage(done: (login: LoggedIn) => void): LoginPage {
  const page = createLoginPage(done)
  provide(key, page)
  return page
}

export const useLoginPage = (): LoginPage => injected(key)
