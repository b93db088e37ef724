/** The browser's databases, each with its one store. */
export const databases = [
  { name: 'rerev_tts_cache', store: 'audio', owner: 'account' },
  { name: 'rerev_protected', store: 'secrets', owner: 'account' },
  { name: 'rerev_pet_assets', store: 'blobs', owner: 'device' },
  /** What belongs to accounts that aren't logged in, by account. */
  { name: 'rerev_set_aside', store: 'accounts', owner: 'device' },
] as const
