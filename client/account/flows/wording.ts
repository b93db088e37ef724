// Types for the texts that a page passes to a shared flow.
import type { askConfirm, askText, showToast } from '../../shell/notices/notices.ts'

export type Toast = Parameters<typeof showToast>
export type Question = Parameters<typeof askConfirm>
export type Prompt = Parameters<typeof askText>
