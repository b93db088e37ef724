const allowedSchemes = ['https:', 'alipays:', 'alipay:']

/** The absolute address of a pay page: https, the payment app, or the service's stand-in. Undefined for any other. */
export function payAddressOf(value: unknown): string | undefined {
  if (typeof value !== 'string' || !value) return
  try {
    const { href, protocol } = new URL(value, location.href)
    return allowedSchemes.includes(protocol) || href.startsWith(`${location.origin}/outside/`)
      ? href
      : undefined
  } catch {
    return undefined
  }
}

/** False when the window was blocked. */
export function openPayWindow(address: string): boolean {
  // With "noopener" the call answers null also when it worked, so the opener is cut here, before the page loads
  const opened = window.open(address, '_blank')
  if (opened) opened.opener = null
  return Boolean(opened)
}
