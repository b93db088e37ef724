import { failedLoads } from '../../kit/failedLoads.ts'
import { isLocalService } from './serviceAddress.ts'
import { isWrite } from './writeKeys.ts'

/** Remembers whether the service could answer a read. A failed write is reported by the screen that sent it. */
export function noteRead(url: string, init: RequestInit, hasFailed: boolean) {
  if (isWrite(init) || !isLocalService(url)) return
  const { pathname } = new URL(url, location.href)
  if (hasFailed) failedLoads.add(pathname)
  else failedLoads.delete(pathname)
}
