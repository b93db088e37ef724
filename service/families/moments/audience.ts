import { momentsVisibleDays } from '../../../contract/characters/moments.ts'
import { officialSlug } from '../../../contract/characters/slugs.ts'
import type { Service } from '../../service.ts'
import { bonds } from '../../store/characters/bonds.ts'
import type { StoredCharacter } from '../../store/characters/characters.ts'
import { type CutOffs, momentPosts, type PostRow } from '../../store/life/momentPosts.ts'
import { DAY_MS } from '../../time.ts'

/** Who may see which post. */
export function audience({ store, now }: Service) {
  const posts = store.use(momentPosts)

  /** The closer a character feels, the further back it shows its posts. */
  function cutOffs(account: number): CutOffs {
    const moment = now()
    const found: CutOffs = new Map()
    for (const { id, key, affinity } of store.use(bonds).all(account)) {
      // Rounded, as the relationship is shown to the user
      const days = key === officialSlug ? 0 : momentsVisibleDays(Math.round(affinity))
      if (days > 0) found.set(id, moment - days * DAY_MS)
    }
    return found
  }

  return {
    cutOffs,
    userMaySee: ({ account_id, character_id, created_at }: PostRow) =>
      character_id === null || created_at >= (cutOffs(account_id).get(character_id) ?? 0),
    characterMaySee: ({ id }: StoredCharacter, post: PostRow) =>
      post.character_id === id || (!post.is_private && posts.roleOf(post.id, id) !== 'blocked'),
  }
}
