/** A chat model that the service may use. */
export interface ModelEntry {
  id: string
  name: string
  /** `zhipu`, `openai`, `sensenova` or `custom`. */
  provider: string
  model_id: string
  /** Never leaves the service: a stored key is shown as `storedKeyMark`. */
  api_key: string
  /** OpenAI-compatible, such as https://…/v1 */
  base_url: string
  context_length?: number
  max_output?: number
  temperature?: number
}

/** Stands for a key that the service holds. Sent back unchanged it keeps that key. */
export const storedKeyMark = '••••••••'

/** The one settings record of a user. Any field may be missing; each reader has its default. */
export interface AppSettings {
  theme?: 'light' | 'dark'
  notify_on_reply?: boolean
  /** Pixels, 14 when missing. */
  font_size?: number
  /** Pixels, 18 when missing. */
  bubble_radius?: number
  /** "#rrggbb"; empty for the theme's own. */
  bubble_user_color?: string
  bubble_bot_color?: string
  bubble_shape_custom?: boolean
  accent_color?: string
  /** A picture address or the name of a preset. */
  chat_background?: string
  chat_background_per_role?: Record<string, string>
  life_background_mode?: 'auto' | 'custom'
  life_background?: string
  life_background_per_role?: Record<string, string>
  split_action_messages?: boolean
  chat_nosplit_agents?: Record<string, boolean>
  chat_nosplit_groups?: Record<string, boolean>
  thinking_style?: string
  context_rounds?: number
  /** True until the first-launch guide was saved or skipped. */
  first_launch?: boolean
  models?: ModelEntry[]
  active_model_id?: string
  vision_model?: { model_id?: string; api_key?: string; base_url?: string }
  wan_model?: { enabled?: boolean; model_id?: string; api_key?: string; base_url?: string }
}

/**
 * The header that names the state of the record that a reader got. A write that brings it back is refused with 412 when
 * the record has changed since.
 */
export const settingsVersion = 'settings-version'

/** How a model answered a trial call. */
export interface ModelTestResult {
  success: boolean
  model?: string
  latency_ms?: number
  error?: string
}
