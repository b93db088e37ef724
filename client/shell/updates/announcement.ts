/*
 * Fetches the latest announcement from the cloud service, puts it into the shared update state for
 * the layers to show, and turns its picture references into addresses. The id is stored on closing
 * and not on showing, so an announcement that nobody closed is offered again by the next check.
 */
import { idOf, recordOf, textOf, textsOf } from '../../../contract/fields.ts'
import { safeAddress } from '../../kit/addresses.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { cloudServiceBase, mediaStorageBase } from '../config.ts'
import { isProfileGuideShown } from '../guides/profileGuideState.ts'
import { askOnce } from '../requests/send.ts'
import { updateState } from './updateState.ts'

const SEEN = 'rerev-announce-seen'

export async function checkAnnouncement() {
  if (!cloudServiceBase) return
  const record = recordOf(
    (await askOnce('GET', `${cloudServiceBase}/api/activities/announce-latest`)).announcement,
  )
  const id = idOf(record.id)
  // While the profile guide is open, the announcement waits for the next start
  if (!id || id === deviceStorage.text(SEEN) || isProfileGuideShown.value) return
  updateState.announcement = {
    id,
    title: textOf(record.title),
    version: idOf(record.version) ?? '',
    content: textOf(record.content),
    images: textsOf(record.images),
  }
}

export function closeAnnouncement() {
  if (updateState.announcement) deviceStorage.setText(SEEN, updateState.announcement.id)
  updateState.announcement = undefined
  window.dispatchEvent(new Event('rerev:overlay-free'))
}

export function announcedPicture(reference: string): string | undefined {
  if (!reference) return undefined
  // A reference that doesn't start with `http` is a path below the media storage base, without its
  // `oss-` prefix: `oss-a/b.png` becomes `a/b.png` there.
  const address = reference.startsWith('http')
    ? reference
    : `${mediaStorageBase}/${reference.replace(/^oss-/, '')}`
  return safeAddress(address, 'link')
}
