// What the update prompt and the settings pages share about the phone application's package.

import { updateCheckResultOf } from '../../../contract/account/updates.ts'
import { numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import { callNative } from '../native/nativeBridge.ts'
import { sendOnce } from '../requests/send.ts'

export async function askForUpdate(signal?: AbortSignal) {
  const { version, update_url } = recordOf(await (await sendOnce(['GET', '/api/app/version'], signal)).json())
  const response = await sendOnce(
    ['sets', 'POST', '/api/app/check-update', { check_url: update_url }],
    signal,
  )
  return { installed: textOf(version), result: updateCheckResultOf(await response.json()) }
}

export const isSecureAddress = (address: string) => /^https:\/\//i.test(address)

/** Encoded as a URI. Escapes that it has already, as signed links do, stay as they are. */
export function encodedAddress(address: string) {
  try {
    return encodeURI(address).replace(/%25([\da-f]{2})/gi, '%$1')
  } catch {
    return address
  }
}

/** The status is empty when the phone application tells none. */
export function downloadProgress() {
  try {
    const { status, percent } = recordOf(JSON.parse(callNative('getDownloadProgress') || '{}'))
    return { status: textOf(status), percent: numberOf(percent, 0) }
  } catch (failure) {
    console.warn('下载进度无法读取', failure)
    return { status: '', percent: 0 }
  }
}
