import { textOf } from '../../../contract/fields.ts'
import { callNative } from '../../shell/native/nativeBridge.ts'
import { askOnce } from '../../shell/requests/send.ts'

/** The phone application's version name, else the service's; empty when neither tells. */
export async function readAppVersion(): Promise<string> {
  try {
    return callNative('getVersionName') || textOf((await askOnce('GET', '/api/version')).version)
  } catch {
    return ''
  }
}
