import { backFallbackRoute, type Page } from './pages.ts'

/** Window functions by which a screen closes one layer of its own and answers true when it did. */
export type PageBackHook =
  | '__zqCreateCloseOne'
  | '__zqBackOne'
  | '__agentCreateCloseOne'
  | '__homeBackOne'
  | '__lifeCloseFull'
  | '__storyCloseOne'
  | '__plazaCloseOne'

interface BackSurroundings {
  /** What the hook answered; nothing when the screen hasn't installed it or it failed. */
  ask: (hook: PageBackHook) => unknown
  /** Which view the story page shows now, and whether that is its list. */
  story: () => { view?: string; atList?: boolean | null }
  note: (tag: string, more?: object) => void
}

export type BackStep =
  /** Something was closed, or the page keeps the key. */
  | { kind: 'stay' }
  /** The phone may leave the application. */
  | { kind: 'leave' }
  /** One page back, or to the fallback when there is none. */
  | { kind: 'back'; fallback: string }

/** The pages that lead back to a place of their own, whatever the history holds. */
export function ownWayBack(path: string, createTarget: () => string): string | undefined {
  if (path === '/characters') return '/'
  if (path !== '/create') return undefined
  const target = createTarget()
  if (!target.startsWith('/')) return '/'
  return target === '/agent' || target.startsWith('/agent?tab=list') ? '/characters' : target
}

export function backStep({ path, query }: Page, { ask, note, story }: BackSurroundings): BackStep {
  const isGroupChat = path === '/agent' && query.tab === 'groupchat'
  const isAgentCreate = path === '/agent' && query.tab === 'create'
  const hasClosed =
    (isGroupChat && ask('__zqCreateCloseOne')) ||
    (isAgentCreate && ask('__agentCreateCloseOne')) ||
    (path === '/' && ask('__homeBackOne')) ||
    (isGroupChat && ask('__zqBackOne')) ||
    ask('__lifeCloseFull')
  if (hasClosed) return { kind: 'stay' }

  const storyClosed = ask('__storyCloseOne') === true
  const { view, atList } = story()
  note('app-goBack', { path, storyClosed, storyView: view, atList })
  if (ask('__plazaCloseOne') || storyClosed) return { kind: 'stay' }
  if (path === '/story' && atList === false) {
    note('app-goBack-hold')
    return { kind: 'stay' }
  }
  return path === '/' ? { kind: 'leave' } : { kind: 'back', fallback: backFallbackRoute({ path, query }) }
}
