import { ref } from 'vue'

/** What an open chat offers the shell's bar and its settings sheet. What is missing isn't offered. */
export interface ChatTools {
  voiceCall?: () => void
  /** Makes a picture of the conversation. */
  share?: () => void
  autoRead?: boolean
  goMoments?: () => void
  voiceSetting?: () => void
  setBackground?: () => void
  toggleHistory?: () => void
  showEmotionTimeline?: () => void
  toggleSplitAction?: () => void
  splitActionActive?: boolean
  toggleNoSplit?: () => void
  noSplitActive?: boolean
  clearChat?: () => void
  exportChat?: () => void
  showMemory?: () => void
}

/** The open chat as the shell shows it. */
export interface ChatInfo {
  /** As the user knows the character: by a remark, where there is one. */
  name: string
  /** A skill character's slug, or an agent's id. */
  slug: string
  type?: 'rerev' | 'agent'
  /** An emoji; empty when the avatar is a picture. */
  avatar?: string
  avatarImage?: string
  emoji?: string
  /** A reply is on its way. */
  typing?: boolean
  days?: string
  rel?: string
  tools: ChatTools
}

/**
 * Replaced by a chat once it knows its character. It stays after the chat is left, so it describes the last chat, not
 * always an open one. The root also provides it as `chatInfo`.
 */
export const chatInfo = ref<ChatInfo>({ name: '', slug: '', tools: {} })
