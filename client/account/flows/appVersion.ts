import { recordOf, textOf } from '../../../contract/fields.ts'
import { callNative } from '../../shell/native/nativeBridge.ts'

/** The phone application's version name, else the service's; empty when neither tells. */
export async function readAppVersion(): Promise<string> {
  try {
    return (
      callNative('getVersionName') || textOf(recordOf(await (await fetch('/api/version')).json()).version)
    )
  } catch {
    return ''
  }
}
