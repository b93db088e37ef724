// Apart from the account's records, since the login page loads these.
import type { StoredRecord } from './storedRecord.ts'

/**
 * One object stands for every plain entry below, so a key that needs `unites` as well gets a
 * literal of its own instead of a change here.
 */
const device = { owner: 'device' } satisfies StoredRecord
const login = { owner: 'login' } satisfies StoredRecord

/**
 * `satisfies` checks the records but keeps their keys as literals, from which `StoredKeys` takes
 * the keys that compile; a `Record` annotation would let any text through. The star's beginning
 * includes the last underscore, so `zq_credits_cache_*` covers `zq_credits_cache_138` but not the
 * bare `zq_credits_cache`, which needs its own entry.
 */
export const loginRecords = {
  // The device
  cache_version: device,
  frontend_update_check_ts: device,
  rerev_backup_device: device,
  rerev_data_owner: device,
  rerev_device_id: device,
  rerev_live_tab: device,
  rerev_logout_unheard: device,
  rerev_tos_agreed: device,
  sun_times: device,
  theme_lastMode: device,

  // The login, and responses cached for the next visit's first paint
  'mi-rel-token': login,
  'mi-rel-user-profile': { owner: 'login', unites: 'device' },
  'mi-rel-username': login,
  me_checkin_cache_v1: login,
  mi_username: login,
  rerev_home_skills_cache_v1: login,
  rerev_login_pending: login,
  zq_avatarUrl: login,
  zq_checkin_status: login,
  zq_credits_balance: login,
  zq_credits_cache: login,
  'zq_credits_cache_*': login,
  zq_credits_log: login,
  zq_credits_orders: login,
  zq_current_uid: login,
  zq_refresh: login,
  zq_server_token: login,
  zq_server_username: login,
  zq_token: login,
  zq_user_models: login,
  zq_user_profile: { owner: 'login', unites: 'device' },
  zq_username: login,
} as const satisfies Record<string, StoredRecord>
