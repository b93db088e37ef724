import type { MomentPost } from '../../../../contract/characters/moments.ts'
import type { MomentCommentTarget } from '../posts.ts'

/** What the user does to a post. The feed only reports it; the page talks to the service. */
export type PostEvents = {
  like: [author: string, postId: string]
  remove: [postId: string]
  profile: [author: string]
  open: [post: MomentPost]
  preview: [address: string]
  openComment: [target: MomentCommentTarget]
}
