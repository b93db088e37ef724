import { type Component, defineAsyncComponent } from 'vue'

const loaders: Record<string, () => Promise<Component>> = {
  cat: () => import('./CatStill.vue'),
  orange: () => import('./OrangeStill.vue'),
  monster: () => import('./MonsterStill.vue'),
  snake: () => import('./SnakeStill.vue'),
  g2048: () => import('./TilesStill.vue'),
  puzzle: () => import('./PuzzleStill.vue'),
  paint: () => import('./PaintStill.vue'),
  mood: () => import('./MoodStill.vue'),
  flip: () => import('./FlipStill.vue'),
  fish: () => import('./FishStill.vue'),
  photo: () => import('./PhotoStill.vue'),
  count: () => import('./CountStill.vue'),
  music: () => import('./MusicStill.vue'),
  wheel: () => import('./WheelStill.vue'),
  quote: () => import('./QuoteStill.vue'),
}
const stills = new Map(Object.entries(loaders).map(([id, load]) => [id, defineAsyncComponent(load)]))

/**
 * The static preview ("still") of a fun widget, for the desk and the catalogue. Its styles are in /widgets/wall.css.
 */
export const stageSmall = (id: string) => stills.get(id)
