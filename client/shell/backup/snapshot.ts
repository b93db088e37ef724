import type { BackupSnapshot } from '../../../contract/backup.ts'
import { fieldsOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { holdsDefault } from '../../kit/storedDefaults.ts'

export const backupAllowList = [
  'bubbleStyle',
  'zq_chatBgImage',
  'zq_customTheme',
  'zq_themeId',
  'theme_themeId',
  'theme_manualMode',
  'mi-rel-dark',
  'rerev_launcher_v1',
  'rerev_favorites_v1',
  'rerev_widget_sizes',
  'zq_remarks',
  'wx_my_agents',
  'rerev_my_voices',
  'rerev_active_voice',
  'wx_zq_groups',
  'wx_zq_last_group',
  'rerev_auto_read',
  'rerev_auto_read_agents',
  'rerev_sound',
  'rerev_split_action',
  'rerev_voice_autosend',
  'rerev_age_confirm_v1',
  'rerev_sticker_privacy_ok',
  'rerev_seen_activities',
  'rerev_tour_done',
  'rerev-announce-seen',
  'mi-rel-user-profile',
  'zq_user_profile',
  'rerev_2048_best',
  'rerev_2048_state',
  'rerev_pet_fragments',
  'rerev_pet_unlocked',
  'rerev_pet_trial',
  'rerev_album_v1',
  'rerev_music_state',
  'rerev_music_chat',
  'life_last_agent',
  // Where the start-up migration moves `zq_customTheme` and `zq_chatBgImage`
  'theme_customTheme',
  'theme_chatBgImage',
]

export const isPrivateChatKey = (key: string) => key.startsWith('rerev_private_chat_')

const isAllowed = (key: string) => backupAllowList.includes(key) || isPrivateChatKey(key)

/** Screens write these as soon as they open, so an empty one doesn't mean that the user emptied it. */
const isFilledWhenEmpty = (key: string) =>
  ['wx_zq_groups', 'wx_zq_last_group'].includes(key) || isPrivateChatKey(key)
const emptyTexts = ['', '[]', '{}', 'null']

export function exportLocalSettings(): BackupSnapshot {
  const snapshot: BackupSnapshot = {}
  // The listed keys are read even when the storage can't be walked
  for (const key of new Set([...deviceStorage.keys().filter(isAllowed), ...backupAllowList])) {
    const text = deviceStorage.text(key)
    if (text !== undefined) snapshot[key] = text
  }
  return snapshot
}

/** Gives the number of keys written. Without `overwrite`, local values win. */
export function importLocalSettings(snapshot: unknown, { overwrite = false } = {}): number {
  let written = 0
  for (const [key, value] of Object.entries(fieldsOf(snapshot) ?? {})) {
    if (!isAllowed(key)) continue
    const isFree =
      holdsDefault(key) || (isFilledWhenEmpty(key) && emptyTexts.includes(deviceStorage.text(key) ?? ''))
    const text = typeof value === 'string' ? value : JSON.stringify(value)
    if ((overwrite || isFree) && deviceStorage.setText(key, text)) written++
  }
  return written
}
