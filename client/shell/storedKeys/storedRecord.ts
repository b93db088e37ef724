/** How a backup's copy joins what the device holds when it is restored. */
export type Uniting =
  /** The device's copy wins. The backup fills in a missing one, or a default that a screen wrote by itself. */
  | 'device'
  /** The same, and an empty list or text counts as missing: screens write these as soon as they open. */
  | 'deviceUnlessEmpty'

export interface StoredRecord {
  /**
   * The device's records stay for whoever uses it. An account's are set aside while another one is logged in. A login's
   * end with it: the service knows them, and the next login brings them anew.
   */
  owner: 'device' | 'account' | 'login'
  /** Only backed-up records have it. */
  unites?: Uniting
}
