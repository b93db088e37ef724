import type { Router } from 'vue-router'
import { at } from '../../shell/requests/requestTable.ts'
import { askOnce } from '../../shell/requests/send.ts'
import { chatOf } from './roleRoutes.ts'
import type { RoleRow } from './roleRows.ts'

/** The first meeting with an official character comes before the first chat. */
async function waitsForIntro(slug: string): Promise<boolean> {
  try {
    return (await askOnce('GET', at`/api/chat/${slug}/intro`)).done === false
  } catch {
    return false
  }
}

export async function openRole(router: Router, row: RoleRow) {
  const asked = router.currentRoute.value
  const isIntro = row.isOfficial && (await waitsForIntro(row.id))
  if (router.currentRoute.value !== asked) return // The user went elsewhere meanwhile
  await router.push(isIntro ? `/intro/${encodeURIComponent(row.id)}` : chatOf(row))
}
