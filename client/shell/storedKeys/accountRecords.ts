/*
 * Lists the stored records that belong to an account, each name with the rule that applies to it.
 * The rules differ in two optional fields: `unites`, which names a way of uniting, and
 * `isHandmade`. Combinations used repeatedly are constants, while rarer ones such as `greatest`,
 * `groups` or `pet` are written out at their entry. This is data only; nothing here reads or
 * writes storage.
 */
import type { StoredRecord } from './storedRecord.ts'

/**
 * The plainest rule, with neither `unites` nor `isHandmade`. Many entries share this one object,
 * so a field added here changes them all; to alter a single record, give its entry another rule.
 * `satisfies` checks the shape but keeps the literal `'account'`, which would otherwise widen to
 * `string`, as the `as const` at the end doesn't reach into these constants.
 */
const account = { owner: 'account' } satisfies StoredRecord
/**
 * Differs from `account` by `unites: 'device'` alone. `handmadeBackedUp` spreads this object, so a
 * change here reaches its entries too.
 */
const backedUp = { owner: 'account', unites: 'device' } satisfies StoredRecord
/**
 * Marked as handmade but without `unites`, so it is no shorter spelling of `handmadeBackedUp`:
 * swapping the two adds or drops the uniting.
 */
const handmade = { owner: 'account', isHandmade: true } satisfies StoredRecord
/**
 * Takes `owner` and `unites` from `backedUp` and sets the mark itself, so a change to `handmade`
 * doesn't carry over.
 */
const handmadeBackedUp = { ...backedUp, isHandmade: true } satisfies StoredRecord
/**
 * Used just for names that end in `_*`. Some have a plain twin under another rule: `rerev_note_v1`
 * unites by `device`, `rerev_note_v1_*` by `widget`. Whoever adds such a pair needs both entries.
 */
const ofWidget = { owner: 'account', unites: 'widget', isHandmade: true } satisfies StoredRecord
/**
 * For records where an empty value is a case of its own, such as `rerev_private_chat_*` and
 * `wx_zq_last_group`.
 */
const backedUpUnlessEmpty = { owner: 'account', unites: 'deviceUnlessEmpty' } satisfies StoredRecord

/**
 * The star is an ordinary character of the key here, so looking up the full name of a stored
 * record, say `st_amb_7`, finds no entry by itself. `as const satisfies` checks every entry
 * against `StoredRecord` and still keeps the exact names and rules in the type; an annotation with
 * `Record<string, StoredRecord>` would accept any string as a key. The names are those under which
 * values are already stored, so renaming one here leaves the old value without its rule.
 */
export const accountRecords = {
  // Looks and sounds
  bubbleStyle: handmadeBackedUp,
  'mi-rel-dark': backedUp,
  rerev_auto_read: backedUp,
  rerev_auto_read_agents: backedUp,
  rerev_auto_read_untold: account,
  rerev_sound: backedUp,
  rerev_split_action: backedUp,
  rerev_voice_autosend: backedUp,
  rerev_zq_bg: account,
  theme_chatBgImage: handmadeBackedUp,
  theme_customTheme: handmadeBackedUp,
  theme_manualMode: handmadeBackedUp,
  theme_themeId: handmadeBackedUp,
  zq_chatBgImage: backedUp, // Earlier versions kept the theme under these three
  zq_customTheme: backedUp,
  zq_themeId: backedUp,

  // Consents, and what the user has been shown once
  hasSeenHomeGuide_v2: account,
  'rerev-announce-seen': backedUp,
  rerev_age_confirm_v1: backedUp,
  'rerev_autobackup_warn_*': account,
  rerev_backup_attempt: account,
  rerev_channel_consent: account,
  'rerev_chatcard_alerted_*': account,
  'rerev_cloud_restore_prompted_*': account,
  rerev_consent_log: account,
  rerev_error_log: account, // Messages may quote what the user wrote
  'rerev_mem_tip_cnt_*': account,
  rerev_mem_tip_done: account,
  rerev_moments_seen: account,
  rerev_panel_tip_v1: account,
  'rerev_pg_done_*': account,
  rerev_seen_activities: backedUp,
  rerev_sticker_privacy_ok: backedUp,
  rerev_tour_done: backedUp,
  rerev_usage_v1: account,
  rerev_voice_guide_done: account,
  zq_hint_voice_assign: account,

  // Paid requests that wait for their answer
  'rerev_open_request_*': account,

  // Home
  rerev_anniv_date: handmadeBackedUp,
  'rerev_anniv_date_*': ofWidget,
  rerev_anniv_role: handmadeBackedUp,
  'rerev_anniv_role_*': ofWidget,
  rerev_clock_style: handmadeBackedUp,
  rerev_countdown_date: handmadeBackedUp,
  rerev_countdown_v1: handmadeBackedUp,
  'rerev_countdown_v1_*': ofWidget,
  rerev_favorites_v1: backedUp,
  rerev_home_block_order_v1: account,
  rerev_home_compact_v1: account,
  rerev_launcher_v1: handmadeBackedUp,
  rerev_launcher_v1_default: account,
  rerev_note_v1: handmadeBackedUp,
  'rerev_note_v1_*': ofWidget,
  rerev_page2_b_layout_v2: account,
  rerev_steps_base_v1: account,
  rerev_water_v1: account,
  rerev_weather_v1: account,
  'rerev_widget_photo_*': ofWidget,
  rerev_widget_sizes: handmadeBackedUp,

  // Characters and chats
  'mi-rel-create-form': account,
  'pc_greet_day_*': account,
  'rerev_damaged_chat_*': account,
  rerev_damaged_groups: account,
  'rerev_private_chat_*': backedUpUnlessEmpty,
  'rerev_removed_messages_*': account,
  'rerev_star_cover_*': handmade,
  'rerev_unsent_*': account,
  wx_my_agents: backedUp,
  wx_zq_groups: { owner: 'account', unites: 'groups' },
  wx_zq_last_group: backedUpUnlessEmpty,
  'zq_blocked_*': account,
  zq_remarks: handmadeBackedUp,

  // Voices, music and pictures
  rerev_active_voice: handmadeBackedUp,
  rerev_album_cols: account,
  rerev_album_v1: { owner: 'account', unites: 'items', isHandmade: true },
  rerev_music_chat: backedUp,
  rerev_music_current: account,
  rerev_music_favs: handmadeBackedUp,
  rerev_music_history: account,
  rerev_music_state: backedUp,
  rerev_my_voices: { owner: 'account', unites: 'voices' },
  rerev_my_voices_unreadable: account,
  rerev_tts_clone_slugs: account,
  vs_target_recent_v1: account,

  // Lives and pets
  'life_generating_*': account,
  life_last_agent: backedUp,
  rerev_pet_fragments: { owner: 'account', unites: 'greatest', isHandmade: true },
  rerev_pet_trial: backedUp,
  rerev_pet_unlocked: { owner: 'account', unites: 'allTrue' },
  rerev_pet_v2: { owner: 'account', unites: 'pet' },

  // Plaza
  plaza_author_tips_v1: account,
  plaza_author_subs_v1: handmade,
  'plaza_cache_v4*': account,
  plaza_creator_user_id: account,
  plaza_favs_v1: handmade,
  plaza_hidden_v1: handmade,
  plaza_hist_v1: account,
  plaza_my_ids: account,
  plaza_my_tokens: handmade,
  plaza_pos_v1: account,
  plaza_role_collections_v1: handmade,
  'plaza_trial_msgs_v1_*': account,
  plaza_trial_quota_v2: account,
  plaza_view_mode_v1: account,

  // Games
  rerev_2048_best: { owner: 'account', unites: 'greatest' },
  rerev_2048_skin: account,
  rerev_2048_state: backedUp,
  rerev_bj_chips: account,
  rerev_bj_seen: account,
  rerev_bj_skin: account,
  rerev_flip_best: account,
  rerev_flip_skin: account,
  rerev_flip_state: account,
  rerev_memory_arts: account,
  rerev_paint_reserve: account,
  rerev_paint_skin: account,
  rerev_puzzle_best: account,
  rerev_puzzle_skin: account,
  rerev_puzzle_state: account,
  rerev_snake_best: account,
  rerev_snake_skin: account,

  // Stories
  rerev_plaza_story_ids_v1: account,
  rerev_story_gate_v2: account,
  'st_amb_*': account,
  'st_front_*': account,
  'st_typer_*': account,
  'st_unsent_*': account,
} as const satisfies Record<string, StoredRecord>
