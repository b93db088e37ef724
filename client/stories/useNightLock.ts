import { onScopeDispose } from 'vue'

declare global {
  interface Window {
    __storyNightLockOwner?: string
  }
}

function setLock(owner: string) {
  window.__storyNightLockOwner = owner
  window.__storyNightLock = owner !== ''
  try {
    window.__syncGlobalTheme()
  } catch {
    // The theme hasn't started yet; it reads the lock when it does
  }
}

/** Keeps the night look while a screen lives. The next screen may take the lock over before this one ends. */
export function useNightLock(owner: 'storypage' | 'storyplaza') {
  setLock(owner)
  onScopeDispose(() => {
    if (window.__storyNightLock && window.__storyNightLockOwner === owner) setLock('')
  })
}
