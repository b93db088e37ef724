import { toDataUrl } from '../../kit/pictures.ts'

/** A file as the service takes audio: Base64 without a data-URL prefix. */
export async function base64Of(file: Blob) {
  const address = await toDataUrl(file)
  return address.slice(address.lastIndexOf(',') + 1)
}
