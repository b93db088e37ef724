// The forms in which a page hands its own words to a flow.
import type { askConfirm, askText, showToast } from '../../shell/notices/notices.ts'

export type Toast = Parameters<typeof showToast>
export type Question = Parameters<typeof askConfirm>
export type Prompt = Parameters<typeof askText>
