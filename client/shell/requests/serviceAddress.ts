import { cloudServiceBase } from '../config.ts'

/** True for the base address and paths below it, but not for one that merely begins with the same characters. */
export function isBelow(address: string, base: string): boolean {
  if (!base) return false
  try {
    const { origin, pathname } = new URL(address, location.href)
    const root = new URL(base, location.href)
    return origin === root.origin && `${pathname}/`.startsWith(`${root.pathname.replace(/(?<!\/)\/+$/, '')}/`)
  } catch {
    return false
  }
}

export const isLocalService = (address: string) => isBelow(address, `${location.origin}/api`)
export const isCloudService = (address: string) => isBelow(address, cloudServiceBase)
