// Every table of an account is backed up, exported, merged back and emptied by a reset. These are the exceptions.

/**
 * What only the service may write: balances, orders, claimed rewards, quotas, bans, credentials, and whatever other
 * users see. Anybody can edit an exported file, and an old backup would bring back what was spent since. So none of this
 * is backed up, exported or restored, and a reset leaves it. An entry is "table", "table.column" (the column needs a
 * default) or "table.column.member" for a member of a JSON record.
 */
export const neverRestored = [
  'account',
  'activity_claim',
  'activity_draw',
  'activity_participant',
  'activity_submission',
  'activity_upload',
  'app_settings.record.active_model_id',
  'app_settings.record.models',
  'app_settings.record.vision_model',
  'app_settings.record.wan_model',
  'backup_plan',
  'channel',
  'chat_ban',
  'chat_card',
  'chat_turn',
  'checkin',
  'claw_player',
  'consent',
  'credit_entry',
  'downloaded_game',
  'failure',
  'feedback',
  'identity',
  'invitation',
  'invite_code',
  'login',
  'messenger_chat',
  'model_call',
  'moment_switch.paid_day',
  'moment_switch.planned_day',
  'moment_task',
  'newcomer_claim',
  'open_charge',
  'payment_order',
  'plaza_download',
  'plaza_report',
  'plaza_role',
  'plaza_trial',
  'proactive_character.paid_day',
  'reply',
  'restored_id',
  'revealed_puzzle',
  'safety_report',
  'seeded_row',
  'star_entry',
  'star_owed',
  'star_receipt',
  'star_wallet',
  'story_upload',
  'text_game',
  'usage',
  'voice.download_count',
]

/** Tables whose names or columns sound like money or secrets, but which are safe to take from an edited file. */
export const safeToRestore = ['story']

/** The user's preferences: a reset leaves them, and a restore only fills in what isn't set here. */
export const settingTables = ['app_settings', 'default_tier', 'memory_pause', 'proactive_account', 'profile']

/** What clearing the chat histories empties, with all that cascades from it. */
export const chatTables = ['chat_message', 'chat_turn']

/** The files that go with them: what the user sent in a chat. */
export const chatFilePurposes = ['uploaded', 'voice-message']

/** Files that never leave this device, in a backup or an export: imported songs, voice messages in a messenger. */
export const deviceFilePurposes = ['music', 'messenger-voice']

/**
 * The daily services that a starter character has for free, by `is_free`. A backup keeps that only for a character that
 * has it here; for any other the service comes back switched off, so it is neither forged nor charged for unasked.
 */
export const freeServiceTables = ['life', 'moment_switch']
