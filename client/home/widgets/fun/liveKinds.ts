/*
 * Maps a kind to an async component, so that the code of a live widget loads when it is first
 * rendered.
 */
import { type Component, defineAsyncComponent } from 'vue'

/** The widgets that do more than show their static preview. */
const loaders: Record<string, () => Promise<Component>> = {
  cat: () => import('./CatWidget.vue'),
  orange: () => import('./OrangeWidget.vue'),
  monster: () => import('./MonsterWidget.vue'),
  puzzle: () => import('./PuzzleWidget.vue'),
  // mood and quote load the same file but become two separate components, since each key is
  // wrapped by itself.
  mood: () => import('./SayingWidget.vue'),
  quote: () => import('./SayingWidget.vue'),
  flip: () => import('./FlipWidget.vue'),
  photo: () => import('./PhotoWidget.vue'),
  count: () => import('./CountWidget.vue'),
  music: () => import('./MusicWidget.vue'),
}
export const liveKinds = new Map(
  Object.entries(loaders).map(([kind, load]) => [kind, defineAsyncComponent(load)]),
)
