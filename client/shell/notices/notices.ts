import { reactive, ref } from 'vue'
import { safeAddress } from '../../kit/addresses.ts'
import { recordError } from '../errorLog.ts'

type ToastKind = 'info' | 'success' | 'error'

interface Toast {
  id: number
  text: string
  kind: ToastKind
}

interface ConfirmOptions {
  icon?: string
  title?: string
  /** The texts of the two buttons. */
  confirm?: string
  cancel?: string
  /** Saying yes destroys something. */
  danger?: boolean
  /** A shorter text for the platform's plain dialog, should that have to ask. */
  plainText?: string
}

interface PromptOptions extends ConfirmOptions {
  /** What stands in the field at first. */
  default?: string
  placeholder?: string
  hint?: string
  password?: boolean
  maxLength?: number
}

const TOAST_MS = 3000
const MOST_TOASTS = 3

export const toasts = ref<Toast[]>([])
let lastToast = 0

/** Shows a toast over every screen; at most three at once. What went wrong also stays in the error log. */
export function showToast(text: string, kind: ToastKind = 'info') {
  if (kind === 'error') recordError('toast', text, location.hash)
  lastToast += 1
  toasts.value = [...toasts.value, { id: lastToast, text, kind }].slice(-MOST_TOASTS)
  setTimeout(() => {
    const first = toasts.value.find((toast) => toast.text === text)
    toasts.value = toasts.value.filter((toast) => toast !== first)
  }, TOAST_MS)
}

const buttonsOf = ({ confirm, cancel, danger }: ConfirmOptions) => ({
  confirm: confirm || '确定',
  cancel: cancel || '取消',
  danger: Boolean(danger),
})

/** The one question that can be open. `answer` also hides it. */
export const question = reactive({
  show: false,
  icon: '',
  title: '',
  text: '',
  plainText: '',
  buttons: buttonsOf({}),
  answer: (_yes: boolean) => {},
})

/** Asks yes or no. A newer question takes the place of an open one, which then counts as refused. */
export function askConfirm(text: string, options: ConfirmOptions = {}): Promise<boolean> {
  question.answer(false)
  return new Promise((resolve) => {
    Object.assign(question, {
      show: true,
      icon: options.icon || '❓',
      title: options.title || '确认操作',
      text,
      plainText: options.plainText ?? text,
      buttons: buttonsOf(options),
      answer(yes: boolean) {
        question.show = false
        resolve(yes)
      },
    })
  })
}

/** The one input dialog that can be open. `answer` also hides it. */
export const entry = reactive({
  show: false,
  icon: '',
  title: '',
  text: '',
  value: '',
  placeholder: '',
  hint: '',
  password: false,
  maxLength: 0,
  buttons: buttonsOf({}),
  answer: (_text: string | null) => {},
})

/** Asks for a line of text; null when refused. A newer request refuses an open one. */
export function askText(text: string, options: PromptOptions = {}): Promise<string | null> {
  entry.answer(null)
  return new Promise((resolve) => {
    Object.assign(entry, {
      show: true,
      icon: options.icon || '🔑',
      title: options.title || '请输入',
      text,
      value: options.default ?? '',
      placeholder: options.placeholder ?? '',
      hint: options.hint ?? '',
      password: Boolean(options.password),
      maxLength: options.maxLength ?? 64,
      buttons: buttonsOf(options),
      answer(typed: string | null) {
        entry.show = false
        resolve(typed)
      },
    })
  })
}

/** The address of the picture that fills the screen; empty when none does. */
export const previewPicture = ref('')

export function openImagePreview(address: string) {
  previewPicture.value = safeAddress(address, 'picture') ?? ''
}

/** When the login ends, open questions count as refused: the screens that asked them are gone. */
export function closeNotices() {
  question.answer(false)
  entry.answer(null)
  previewPicture.value = ''
}

declare global {
  interface Window {
    showToast: typeof showToast
    openImagePreview: typeof openImagePreview
    __rerevConfirm: typeof askConfirm
    __rerevPrompt: typeof askText
  }
}

// For the phone application and for pages in frames, which can't import
Object.assign(window, {
  showToast,
  openImagePreview,
  __rerevConfirm: askConfirm,
  __rerevPrompt: askText,
})
