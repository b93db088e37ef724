/*
 * Maps the kind and id of a role to router targets for its chat and its editor, and lists labelled
 * targets for creating new ones. It only builds values; navigating is left to the caller.
 */
import type { RouteLocationRaw } from 'vue-router'
import type { RoleEntry } from '../recent/roleEntry.ts'

const BACK = '/characters'

export const chatOf = ({ kind, id, name }: Pick<RoleEntry, 'kind' | 'id' | 'name'>): RouteLocationRaw => {
  // The id is part of the path here, so a slash in it must be escaped or it would start another
  // segment. Ids in `query` are encoded by the router.
  if (kind === 'friend') return `/chat/${encodeURIComponent(id)}`
  if (kind === 'agent') return { path: '/private-chat', query: { id, name } }
  return { path: '/agent', query: { tab: 'groupchat', group: id } }
}

export const editorOf = ({ kind, id }: Pick<RoleEntry, 'kind' | 'id'>): RouteLocationRaw => {
  if (kind === 'friend') return { path: '/edit', query: { slug: id, back: BACK } }
  if (kind === 'agent') return { path: '/agent', query: { tab: 'create', edit: id, back: BACK } }
  return { path: '/agent', query: { tab: 'groupchat', editGroup: id, back: BACK } }
}

export const CREATE_ROUTES: { label: string; to: RouteLocationRaw }[] = [
  { label: '新建vu', to: '/create' },
  { label: '新建智能体', to: { path: '/agent', query: { tab: 'create', back: BACK } } },
  { label: '新建群聊', to: { path: '/agent', query: { tab: 'groupchat', newGroup: '1' } } },
]
