import { showChatcardAlert } from '../notices/chatcard.ts'
import { askConfirm, askText, openImagePreview, showToast } from '../notices/notices.ts'
import { clearAccountLocalData } from './accountWipe.ts'
import { dismissKeyboard } from './dismissKeyboard.ts'

/** For screens loaded later, the phone application and markup made from message text, which can't import anything. */
const functions = {
  showToast,
  __rerevConfirm: askConfirm,
  __rerevPrompt: askText,
  openImagePreview,
  showChatcardAlert,
  __clearAccountLocalData: clearAccountLocalData,
  __rerevDismissKeyboard: dismissKeyboard,
}

type Published = typeof functions

declare global {
  interface Window extends Published {}
}

export const publishWindowFunctions = () => void Object.assign(window, functions)
