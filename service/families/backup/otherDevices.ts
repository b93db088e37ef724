import {
  type BackupSnapshot,
  DEVICE_KEY,
  OTHERS_KEY,
  otherSnapshots,
} from '../../../contract/account/backup.ts'

/** So many other devices are kept, those that were backed up last. */
const MOST_DEVICES = 5
/** In characters. With a full snapshot of the device's own, more would not fit into one part of an archive. */
const MOST_TEXT = 6_000_000

/** The service has the private chats itself. */
export const withoutPrivateChats = (snapshot: BackupSnapshot): BackupSnapshot =>
  Object.fromEntries(Object.entries(snapshot).filter(([name]) => !name.startsWith('rerev_private_chat_')))

/**
 * A device's snapshot with the latest of each other device, so that the newest backup holds the group chats of all. Only
 * the client can unite them.
 */
export function withOtherDevices(snapshot: BackupSnapshot, last: BackupSnapshot): BackupSnapshot {
  const { [OTHERS_KEY]: _others, ...former } = last
  const others = [withoutPrivateChats(former), ...otherSnapshots(last)].filter(
    (other) => Object.keys(other).length > 0 && other[DEVICE_KEY] !== snapshot[DEVICE_KEY],
  )
  for (let count = Math.min(others.length, MOST_DEVICES); count > 0; count--) {
    const text = JSON.stringify(others.slice(0, count))
    if (text.length <= MOST_TEXT) return { ...snapshot, [OTHERS_KEY]: text }
  }
  return snapshot
}
