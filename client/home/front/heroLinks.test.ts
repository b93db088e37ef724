/*
 * Checks the three destinations for no conversation, a friend, an agent and a group.
 */
import { expect, test } from 'vitest'
import type { RoleEntry } from '../recent/roleEntry.ts'
import { heroLinksOf } from './heroLinks.ts'

const entry = (kind: RoleEntry['kind'], id: string) => ({ kind, id, name: '江野' }) as RoleEntry

// The id a/b shows the two ways in which an id travels: encoded as a%2Fb within a path string, but
// unchanged in a query object, because the router encodes that itself.
test.each([
  [undefined, '/characters', '/characters', '/characters'],
  [
    entry('friend', 'a/b'),
    '/chat/a%2Fb',
    '/char/a%2Fb',
    { path: '/edit', query: { slug: 'a/b', back: '/' } },
  ],
  [
    entry('agent', 'a1'),
    { path: '/private-chat', query: { id: 'a1', name: '江野' } },
    { path: '/agent', query: { tab: 'list' } },
    { path: '/agent', query: { tab: 'create', edit: 'a1', back: '/' } },
  ],
  [
    entry('group', 'g1'),
    { path: '/agent', query: { tab: 'groupchat', group: 'g1' } },
    { path: '/agent', query: { tab: 'groupchat', group: 'g1' } },
    { path: '/agent', query: { tab: 'groupchat', editGroup: 'g1', back: '/' } },
  ],
])('latest conversation %# leads to its own screens', (latest, talk, details, edit) => {
  expect(heroLinksOf(latest)).toEqual({ talk, details, edit })
})
