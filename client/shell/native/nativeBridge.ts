import { browserBridge } from './browserBridge.ts'
import type { NativeBridge } from './nativeMethods.ts'

declare global {
  interface Window {
    AndroidBridge?: Partial<NativeBridge>
  }
}

/** True inside the phone application; false in a browser, where `AndroidBridge` is only the stand-in. */
export const isInPhoneApp = () => Boolean(window.AndroidBridge) && window.AndroidBridge !== browserBridge

export const hasNative = (method: keyof NativeBridge) => typeof window.AndroidBridge?.[method] === 'function'

/** Calls the phone application; undefined when it doesn't offer the method or the call failed. */
export function callNative<Method extends keyof NativeBridge>(
  method: Method,
  ...values: Parameters<NativeBridge[Method]>
): ReturnType<NativeBridge[Method]> | undefined {
  try {
    const bridge = window.AndroidBridge as Record<string, (...values: unknown[]) => unknown> | undefined
    // Must be called on the bridge object: injected methods fail when detached from it
    return hasNative(method) ? (bridge?.[method]?.(...values) as ReturnType<NativeBridge[Method]>) : undefined
  } catch {
    return undefined
  }
}
