/** How a backup's copy joins what the device holds when it is restored. */
export type Uniting =
  /** The device's copy wins. The backup fills in a missing one, or a default that a screen wrote by itself. */
  | 'device'
  /** The same, and an empty list or text counts as missing: screens write these as soon as they open. */
  | 'deviceUnlessEmpty'
  /** The greater number counts: what was won doesn't shrink. */
  | 'greatest'
  /** A record of switches: what is on in either copy is on. */
  | 'allTrue'
  /** A list whose items have an `id`: all of both copies. */
  | 'items'
  /** The group chats of both copies, and in each the messages of both. */
  | 'groups'
  /** The voices of both copies, and the greater number of bought slots. */
  | 'voices'
  /** The device's pet, unless nobody has cared for it yet: each start writes a new one. */
  | 'pet'
  /** What a widget shows. The key ends in the widget's id, and without that widget on the desk it isn't restored. */
  | 'widget'

export interface StoredRecord {
  /**
   * The device's records stay for whoever uses it. An account's are set aside while another one is logged in. A login's
   * end with it: the service knows them, and the next login brings them anew.
   */
  owner: 'device' | 'account' | 'login'
  /** Only backed-up records have it. */
  unites?: Uniting
  /**
   * The user made it by hand, and nobody else keeps it: when a change doesn't fit on the device, the shell says so. A
   * module that has a smaller form to try, or words of its own, tells it itself.
   */
  isHandmade?: true
}
