import { computed, onScopeDispose, reactive, ref } from 'vue'
import { type Fields, recordOf, textOf } from '../../../contract/fields.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { failureText } from '../../shell/requests/replies.ts'

/** What is wrong with a new password; empty when nothing is. */
type PasswordCheck = (password: string) => string

export interface PasswordChangeTexts {
  checkPassword: PasswordCheck
  /** Where the service gives no reason. */
  refused: string
}

export interface PasswordResetTexts {
  checkPassword: PasswordCheck
  /** Runs after a reset that worked; the text that it gives is appended to the message. */
  afterReset: (reply: Fields, phone: string) => string
}

const CODE_PAUSE_SECONDS = 60
/** Else the user would go on with the old one, and find the account locked. */
const MAYBE_CHANGED = '，新密码可能已经生效'

const phoneProblem = (phone: string) => (/^1\d{10}$/.test(phone) ? '' : '请输入正确的手机号')
const repeatProblem = (password: string, repeated: string) =>
  password === repeated ? '' : '两次输入的新密码不一致'

/** The result line of a request. Without an answer it ends with `unanswered`. */
async function outcomeOf(
  request: Promise<unknown>,
  refused: string,
  onSuccess: (reply: Fields) => string,
  unanswered = '',
) {
  try {
    const reply = recordOf(await request)
    return reply.success ? `✅ ${onSuccess(reply)}` : `❌ ${textOf(reply.error) || refused}`
  } catch (failure) {
    return `❌ ${failureText(failure, '网络错误')}${unanswered}`
  }
}

export function usePasswordChange({ checkPassword, refused }: PasswordChangeTexts) {
  const form = reactive({ old: '', password: '', repeated: '' })
  const isChanging = ref(false)
  const message = ref('')

  async function submit() {
    if (isChanging.value) return
    message.value = form.old
      ? checkPassword(form.password) || repeatProblem(form.password, form.repeated)
      : '请输入原密码'
    if (message.value) return
    isChanging.value = true
    const clear = () => {
      Object.assign(form, { old: '', password: '', repeated: '' })
      return '密码修改成功'
    }
    const request = apiClient.changePassword(form.old, form.password)
    message.value = await outcomeOf(request, refused, clear, MAYBE_CHANGED)
    isChanging.value = false
  }

  return { form, isChanging, message, submit }
}

/** A new password by a code that is sent to the registered phone number. */
export function usePasswordReset({ checkPassword, afterReset }: PasswordResetTexts) {
  const isOpen = ref(false)
  const form = reactive({ phone: '', code: '', password: '', repeated: '' })
  const isSending = ref(false)
  const isResetting = ref(false)
  const countdown = ref(0)
  const message = ref('')
  const canSend = computed(() => !isSending.value && countdown.value === 0)

  let timer: ReturnType<typeof setInterval> | undefined
  onScopeDispose(() => clearInterval(timer))

  async function sendCode() {
    if (!canSend.value) return
    message.value = phoneProblem(form.phone)
    if (message.value) return
    isSending.value = true
    message.value = await outcomeOf(apiClient.sendCode(form.phone), '发送失败', () => {
      countdown.value = CODE_PAUSE_SECONDS
      timer = setInterval(() => --countdown.value === 0 && clearInterval(timer), 1000)
      return '验证码已发送'
    })
    isSending.value = false
  }

  async function submit() {
    if (isResetting.value) return
    const { phone, code, password, repeated } = form
    message.value =
      phoneProblem(phone) ||
      (code ? '' : '请输入验证码') ||
      checkPassword(password) ||
      repeatProblem(password, repeated)
    if (message.value) return
    isResetting.value = true
    message.value = await outcomeOf(
      apiClient.resetPassword(phone, code, password),
      '重置失败',
      (reply) => (textOf(reply.message) || '密码重置成功') + afterReset(reply, phone),
      MAYBE_CHANGED,
    )
    isResetting.value = false
  }

  return { isOpen, form, isSending, isResetting, countdown, canSend, message, sendCode, submit }
}
