/*
 * Turns the latest conversation into the three destinations of its card, chosen by the kind of the
 * entry. Without an entry all three lead to the same page.
 */
import type { RouteLocationRaw } from 'vue-router'
import type { RoleEntry } from '../recent/roleEntry.ts'

/** Where the card of the latest conversation leads. */
interface HeroLinks {
  talk: RouteLocationRaw
  details: RouteLocationRaw
  edit: RouteLocationRaw
}

export function heroLinksOf(entry: RoleEntry | undefined): HeroLinks {
  if (!entry) return { talk: '/characters', details: '/characters', edit: '/characters' }
  const { kind, id, name } = entry
  // Only for ids within a path string, where a slash would start a new segment.
  const slug = encodeURIComponent(id)
  const agentPage = (query: Record<string, string>) => ({ path: '/agent', query })
  if (kind === 'friend') {
    return {
      talk: `/chat/${slug}`,
      details: `/char/${slug}`,
      edit: { path: '/edit', query: { slug: id, back: '/' } },
    }
  }
  if (kind === 'agent') {
    return {
      talk: { path: '/private-chat', query: { id, name } },
      details: agentPage({ tab: 'list' }),
      edit: agentPage({ tab: 'create', edit: id, back: '/' }),
    }
  }
  // Anything that is neither a friend nor an agent is treated as a group, whose chat also serves
  // as its details.
  const room = agentPage({ tab: 'groupchat', group: id })
  return { talk: room, details: room, edit: agentPage({ tab: 'groupchat', editGroup: id, back: '/' }) }
}
