import type { Service } from '../../service.ts'
import { characterRows } from '../../store/characters/characterRows.ts'
import { momentPosts, type PostRow } from '../../store/life/momentPosts.ts'
import { momentSwitches } from '../../store/life/momentSwitches.ts'
import { localTime } from '../../store/localTime.ts'
import { DAY_MS } from '../../time.ts'
import type { PromptSection } from '../../writer/scene.ts'

const REMEMBERED = 3
const RECENT_MS = 3 * DAY_MS

const lineOf = (who: string, { created_at, content }: PostRow) =>
  `- ${localTime(created_at).slice(5, 16)} ${who}发了：${content.replace(/\s+/g, ' ') || '（几张图片）'}`

/** A character's own latest posts, and those of the user that it may see. */
export function momentsSection(
  { store, now }: Service,
  { account, characterKey }: { account: number; characterKey: string },
): PromptSection | undefined {
  const character = store.use(characterRows).idOf(account, characterKey)
  if (character === undefined) return
  const { is_enabled, is_free, visited_at } = store.use(momentSwitches).of(character)
  // Only characters whose moments are on can be blocked in the composer, so only they read the feed
  if (!is_enabled && !is_free) return
  const posts = store.use(momentPosts)
  const from = now() - RECENT_MS
  const own = posts.latestOf(account, character, REMEMBERED).filter(({ created_at }) => created_at >= from)
  const lines = [
    ...own.map((post) => lineOf('你', post)),
    ...posts.ofUserSeenBy(account, character, from, REMEMBERED).map((post) => lineOf('对方', post)),
  ]
  if (lines.length === 0) return
  if (now() - visited_at < DAY_MS) lines.push('- 对方最近来看过你的朋友圈。')
  return { title: '最近的朋友圈', text: [...lines, '聊到了再提。'].join('\n') }
}
