import { shallowReactive } from 'vue'
import { type ChatTimestamp, chatStamp, type SkillMessage } from '../../contract/chat.ts'

/** A message of the open conversation. The marks with an underscore are this screen's own. */
export interface ChatEntry extends SkillMessage {
  /** Added here; the service's stamp for it isn't known, or there is none. */
  _isLocal?: boolean
  /** Its send has no answer yet. */
  _isSending?: boolean
  _failed?: boolean
  _retryable?: boolean
  /** The words of a voice message are shown. */
  _showText?: boolean
  /** It was queued for reading aloud. */
  _autoRead?: boolean
  /** Its lost audio was made again once already. */
  _regenTried?: boolean
  /** The stamp it was first drawn under: the row stays when the service's own stamp becomes known. */
  _drawnAs?: ChatTimestamp
}

/** Each message is reactive by itself, so that a change draws one bubble anew. */
export const entryOf = (message: ChatEntry): ChatEntry => shallowReactive(message)

/** True for a stamp by which the service finds its message. */
export const isServiceStamp = (ts: ChatTimestamp | undefined) => /^\d{8}_/.test(String(ts ?? ''))

/** The stamp of entries that only this screen knows. */
export const localMsgStamp = () => chatStamp(new Date()).slice(0, -3)
