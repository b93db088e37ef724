import type { Router } from 'vue-router'
import { closeTopLayer } from '../../kit/ui/layers/layers.ts'
import { setStoryTop } from '../frame/storyTop.ts'
import type { SpentCard } from '../notices/chatcard.ts'
import { runStep } from '../steps.ts'
import { clearAccountLocalData } from './accountWipe.ts'
import { dismissKeyboard } from './dismissKeyboard.ts'

/** For the phone application, message markup and pages in frames, which can't import anything. */
const functions = {
  showChatcardAlert: (card: SpentCard) =>
    runStep(async () => (await import('../notices/chatcard.ts')).showChatcardAlert(card)),
  __clearAccountLocalData: clearAccountLocalData,
  __rerevDismissKeyboard: dismissKeyboard,
  __setStoryTop: setStoryTop,
  __openMusicPlayer: (element: HTMLElement) =>
    runStep(async () => (await import('../openMusicPlayer.ts')).openMusicPlayer(element)),
}

/** Defaults until the login. The frame and the router replace them once loaded. */
const beforeLogin = {
  __rerevGoBack: closeTopLayer,
  __syncTopbarStatusBar: () => {}, // The login page has colours of its own
  __backLog: [],
  // The router starts at whatever address it finds
  __rerevRouter: {
    push: async (path: string) => location.assign(`#${path}`),
    replace: async (path: string) => location.replace(`#${path}`),
  },
}

type Published = typeof functions

declare global {
  interface Window extends Published {
    __rerevRouter?: Pick<Router, 'push' | 'replace'>
  }
}

export const publishWindowFunctions = () => void Object.assign(window, functions, beforeLogin)
