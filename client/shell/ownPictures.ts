import { mediaStorageBase } from './config.ts'

/**
 * True for a picture that no stranger learns of when it is fetched: one on the device, of the service or of the media
 * storage. A reply's other pictures wait for a tap, since their address may carry what was said.
 */
export function isOwnPicture(address: string): boolean {
  if (/^(data|blob):/i.test(address.trim())) return true
  try {
    const { origin, href } = new URL(address, location.href)
    return origin === location.origin || href.startsWith(`${mediaStorageBase}/`)
  } catch {
    return false
  }
}

/** Stands in a reply for a picture from elsewhere. */
export const AWAY_PICTURE = '外部图片，点开查看'
