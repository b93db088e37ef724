import { shallowReactive } from 'vue'
import type { Agent } from '../../contract/characters/agent.ts'
import type { PlazaRole, PlazaRoleData } from '../../contract/characters/plaza.ts'
import type { PlazaCollection } from './curation/collections.ts'
import type { AuthorSource } from './data/authors.ts'

/** Everything that can lie over the plaza's main view, with what it is opened for. */
export interface LayerTargets {
  menu: { role: PlazaRole }
  report: { role: PlazaRole }
  subscribe: { author: AuthorSource }
  tip: { author: AuthorSource }
  /** An own role to edit, a character that another screen handed over, or neither for a new role. */
  publish: { role?: PlazaRole; data?: PlazaRoleData; character?: Agent }
  detail: { role: PlazaRole; isOwnWork?: boolean }
  collection: { collection: PlazaCollection }
  author: { author: AuthorSource }
  rankings: object
  collections: object
  my: object
  deletion: { role: PlazaRole }
  tokenNotice: { role: PlazaRole; action: '编辑' | '删除' }
}
export type LayerName = keyof LayerTargets

/** The layers that the back key closes, from the top. */
const backOrder: LayerName[] = [
  'menu',
  'report',
  'subscribe',
  'tip',
  'publish',
  'detail',
  'collection',
  'author',
  'rankings',
  'collections',
  'my',
]

export function useLayers() {
  /** Each opening has a key of its own: the layer starts afresh and lies on top, also when it was open before. */
  const opened = shallowReactive(new Map<LayerName, { key: number; target: object }>())
  /** Layers that can't be closed while their request runs. */
  const locked = new Set<LayerName>()
  let openings = 0

  function close(...names: LayerName[]) {
    for (const name of names) if (!locked.has(name)) opened.delete(name)
  }

  return {
    opened,
    locked,
    close,
    open<Name extends LayerName>(name: Name, target: LayerTargets[Name]) {
      opened.set(name, { key: ++openings, target })
    },
    closeAll: () => close(...backOrder),
    /** False when none was open. */
    closeOne(): boolean {
      const top = backOrder.find((name) => opened.has(name))
      if (top) close(top)
      return top !== undefined
    },
  }
}
