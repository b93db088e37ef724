declare global {
  interface Window {
    /** Unset until the service has told it. */
    __APP_VERSION__?: string
  }
}

/** Asks which version of the client the service delivers. Nobody waits for it. */
export async function loadVersion() {
  try {
    const response = await fetch('/api/version', { cache: 'no-store' })
    const { version } = (await response.json()) as { version?: string | number }
    if (version) window.__APP_VERSION__ = String(version)
  } catch {
    // The diagnostics then say nothing of it
  }
}
