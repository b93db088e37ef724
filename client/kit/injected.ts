import { type InjectionKey, inject } from 'vue'

/** The state that a screen provides to its pieces. Using a piece outside its screen is a programming error. */
export function injected<State>(key: InjectionKey<State>): State {
  const state = inject(key)
  if (!state) throw new Error(`No component above provides ${String(key)}`)
  return state
}
