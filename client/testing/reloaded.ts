import { vi } from 'vitest'

/**
 * Imports a module as a page does after a reload: it and all that it needs begin anew, and find only what is stored. What the
 * test file has imported itself still belongs to the page before.
 */
export async function reloaded<Module>(load: () => Promise<Module>): Promise<Module> {
  vi.useRealTimers() // Modules may keep the clock that they find
  vi.resetModules()
  return load()
}
