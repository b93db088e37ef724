/*
 * Builds the role list's creation menu: one entry for each creation route, which navigates there,
 * and a last one that picks a file to import.
 */
import type { Router } from 'vue-router'
import IconAgent from '~icons/ph/sparkle'
import IconImport from '~icons/ph/tray-arrow-down'
import IconFriend from '~icons/ph/user-plus'
import IconGroup from '~icons/ph/users-three'
import type { Action } from '../../kit/ui/layers/actions.ts'
import { CREATE_ROUTES } from './roleRoutes.ts'

/**
 * Paired with `CREATE_ROUTES` by position, so both must keep the same order.
 */
const icons = [IconFriend, IconAgent, IconGroup]

/** The entries of the menu behind the role list's plus. */
export const createActions = (router: Router, pickFile: () => void): Action[] => [
  ...CREATE_ROUTES.map(({ label, to }, place) => ({ label, icon: icons[place], run: () => router.push(to) })),
  { label: '导入聊天记录', icon: IconImport, run: pickFile },
]
