import { clearAccountLocalData } from './accountWipe.ts'
import { dismissKeyboard } from './dismissKeyboard.ts'

/** For the phone application and pages in frames, which can't import anything. */
const functions = {
  __clearAccountLocalData: clearAccountLocalData,
  __rerevDismissKeyboard: dismissKeyboard,
}

type Published = typeof functions

declare global {
  interface Window extends Published {}
}

export const publishWindowFunctions = () => void Object.assign(window, functions)
