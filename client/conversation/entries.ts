import { shallowReactive } from 'vue'
import type { ChatTimestamp, SkillMessage } from '../../contract/chat/chat.ts'

/** A message of the open conversation. Fields that begin with an underscore exist only on this screen. */
export interface ChatEntry extends SkillMessage {
  /** Added locally; the service's timestamp for it isn't known, or there is none. */
  _isLocal?: boolean
  /** The request that sends it is still pending. */
  _isSending?: boolean
  _failed?: boolean
  _retryable?: boolean
  /** The transcript of a voice message is shown. */
  _showText?: boolean
  /** It was queued for reading aloud. */
  _autoRead?: boolean
  /** Its missing audio has already been regenerated once. */
  _regenTried?: boolean
  /**
   * The timestamp it was first rendered with, which keeps the row's key stable once the service's timestamp is known.
   */
  _drawnAs?: ChatTimestamp
}

/** Each message is reactive by itself, so that a change re-renders only one bubble. */
export const entryOf = (message: ChatEntry): ChatEntry => shallowReactive(message)

/** True for a timestamp issued by the service, which identifies the message there. */
export const isServiceStamp = (ts: ChatTimestamp | undefined) => /^\d{8}_/.test(String(ts ?? ''))
