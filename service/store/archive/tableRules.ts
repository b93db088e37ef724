// Every table of an account is backed up, exported, merged back and emptied by a reset. These are the exceptions; those
// for money and whatever else a user must not forge are in standing/standingRules.ts.

/**
 * What means nothing on another device: logins, work in progress, messenger bindings, diagnostics and the restore's own
 * notes. A reset leaves it. An entry is "table" or "table.column" (the column needs a default).
 */
export const deviceOnly = [
  'activity_upload',
  'balance_branch',
  'channel',
  'chat_turn',
  'ended_character',
  'failure',
  'login',
  'memory_gist',
  'messenger_chat',
  'model_call',
  'moment_switch.planned_day',
  'moment_task',
  'open_charge',
  'open_erasure',
  'open_restore',
  'reply',
  'restored_id',
  'seeded_row',
  'undo_entry',
  'unread_turn',
]

/** Members of JSON records that hold model keys, as "table.column.member". Only the encrypted backup carries them. */
export const secretMembers = [
  'app_settings.record.active_model_id',
  'app_settings.record.models',
  'app_settings.record.vision_model',
  'app_settings.record.wan_model',
]

/** Tables whose names or columns sound like money or secrets, but which are safe to take from an edited file. */
export const safeToRestore = ['story']

/** The user's preferences: a reset leaves them, and a restore only fills in what isn't set here. */
export const settingTables = ['app_settings', 'default_tier', 'memory_pause', 'proactive_account', 'profile']

/** Settings that the user makes by adding or removing the whole row. */
export const switchRows = ['memory_pause']

/**
 * What a restore adds only together with its character. Without such a row a character has the default, which may be
 * what the user went back to; and a life is written once.
 */
export const addedWithCharacter = ['character_tier', 'life_draft', 'memory_access']

/** The parts of a story: those of two branches don't fit together. */
export const storyParts = ['story_turn', 'story_checkpoint']

/** Of a row that both sides have, the greater value counts. */
export const growingColumns: Record<string, string[]> = { bond: ['highest'], character: ['read_until'] }

/**
 * What tells the rows of a table apart whose ids are only running numbers: two copies of a data folder give the same
 * number to different rows. These columns never change. Default: all columns.
 */
export const lastingColumns: Record<string, string[]> = {
  chat_archive: ['digest'],
  moment_comment: ['post_id', 'character_id', 'content', 'created_at'],
  moment_post: ['character_id', 'content', 'created_at'],
  planned_message: ['character_id', 'reason', 'due_at'],
  text_game_result: ['game', 'ended_at'],
  user_note: ['source_type', 'first_written_at'],
  weekly_task: ['character_id', 'days', 'time', 'content'],
}

/** Columns that earlier versions didn't have, each with the one whose value stands for it in their backups. */
export const youngColumns: Record<string, Record<string, string>> = {
  user_note: { first_written_at: 'written_at' },
}

/** What clearing the chat histories empties, with all that cascades from it. */
export const chatTables = ['chat_message', 'chat_turn']

/** The files that go with the chats: what the user sent in a chat. */
export const chatFilePurposes = ['uploaded', 'voice-message']

/** The background of a chat is uploaded like its pictures, and is a setting that outlives the messages. */
export const isChatFile = `purpose in (${chatFilePurposes.map((purpose) => `'${purpose}'`).join()}) and not exists
  (select 1 from app_settings where account_id = file.account_id and instr(record, file.id))`

/**
 * These stay on this device: voice messages in a messenger, like the messenger's chats, and imported songs, which the
 * user was promised are never uploaded.
 */
export const deviceFilePurposes = ['messenger-voice', 'music']

/**
 * The daily services that a starter character has for free, by `is_free`. A backup keeps that only for a character that
 * has it here; for any other the service comes back switched off, so it is neither forged nor charged for unasked.
 */
export const freeServiceTables = ['life', 'moment_switch']
