import { failedLoads } from '../../kit/failedLoads.ts'
import { recordError } from '../errorLog.ts'
import { isLocalService } from './serviceAddress.ts'
import { isWrite } from './writeKeys.ts'

/**
 * Remembers whether the service could answer a read; `failure` tells why not. A failed write is reported by the screen that
 * sent it. Both leave a trace in the error log, a read only the first time: every screen repeats it.
 */
export function noteRead(url: string, init: RequestInit, failure?: unknown) {
  if (!isLocalService(url)) return
  const { pathname } = new URL(url, location.href)
  if (failure && !failedLoads.has(pathname))
    recordError('request', failure, `${init.method ?? 'GET'} ${pathname}`)
  if (isWrite(init)) return
  if (failure) failedLoads.add(pathname)
  else failedLoads.delete(pathname)
}
