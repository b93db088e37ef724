import type { Judged } from '../shell/requests/replies.ts'
import { at } from '../shell/requests/requestTable.ts'
import { send } from '../shell/requests/send.ts'
import { changeSettings, readSettings, withSwitch } from '../shell/settings.ts'
import { autoReadStore } from '../shell/stores/autoRead.ts'
import { setBlocked } from '../shell/stores/blockedCharacters.ts'
import { favoritesStore } from '../shell/stores/favourites.ts'
import { forgetChat } from '../shell/stores/forgetChat.ts'
import { remarkOf, setRemark } from './shared/remarks.ts'

const FAILED = '删除失败，请稍后重试'

/** Deletes a skill character with its conversation. Rejects without an answer. */
export async function deleteSkill(slug: string): Promise<Judged> {
  const address = at`/api/skills/${slug}`
  const response = await send(['makes', 'DELETE', address]).catch(async (failure) => {
    const left = await send(['GET', `${address}/meta`], { retries: 0 })
    if (left.status !== 404) throw failure
    return left
  })
  const reply = (await response.json().catch(() => null)) as { success?: unknown; error?: unknown } | null
  const { success, error } = reply ?? {}
  // A character that is gone was deleted by a try whose answer was lost, or on another device
  if (response.status !== 404 && (!response.ok || error || success === false))
    return { done: false, text: typeof error === 'string' ? error : FAILED }
  forgetSkill(slug)
  return { done: true }
}

/**
 * Slugs come from names: a new character of the same name must not inherit the old one's remark, block, star,
 * auto-read, settings or unsent messages.
 */
function forgetSkill(slug: string) {
  if (remarkOf(slug)) setRemark(slug, '')
  setBlocked(slug, false)
  forgetChat(slug)
  autoReadStore.setAutoReadFor(slug, false, true)
  if (favoritesStore.has('rerev', slug)) favoritesStore.remove('rerev', slug)
  void forgetSettings(slug).catch(() => {}) // A leftover setting for a deleted character is harmless
}

async function forgetSettings(slug: string) {
  const { chat_nosplit_agents: switches, chat_background_per_role: backgrounds } = await readSettings()
  if (!switches?.[slug] && !backgrounds?.[slug]) return
  await changeSettings((settings) => {
    const { [slug]: _picture, ...others } = settings.chat_background_per_role ?? {}
    return {
      ...settings,
      chat_nosplit_agents: withSwitch(settings.chat_nosplit_agents, slug, false),
      chat_background_per_role: others,
    }
  })
}
