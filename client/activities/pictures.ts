import type { ActivityItem } from '../../contract/play/activities.ts'
import { cloudServiceBase, mediaStorageBase } from '../shell/config.ts'

const isAbsolute = (address: string) => address.startsWith('http')

/** The address of a path in the object storage, to the letter. */
export const storageUrl = (path: string) => (!path || isAbsolute(path) ? path : `${mediaStorageBase}/${path}`)

/** Like `storageUrl`, for references that may carry the prefix "oss-". */
export const mediaUrl = (path: string) => storageUrl(path.replace(/^oss-/, ''))

export function coverUrl(cover: string) {
  if (!cover || isAbsolute(cover)) return cover
  if (cover.startsWith('oss-')) return mediaUrl(cover.slice('oss-'.length))
  return `${cloudServiceBase}/api/activities/cover/${cover}`
}

export const listPicture = ({ list_bg, cover }: ActivityItem) =>
  list_bg ? mediaUrl(list_bg) : coverUrl(cover)
