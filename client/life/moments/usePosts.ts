/*
 * Ties the feed to the open post and carries out likes, comments, pins and deletions. One post can
 * stand in the feed, in a character's view and as the remembered open post at once, so a change is
 * applied to all three by id, after the service has answered. Characters react later than the user
 * acts, and delayed reloads fetch what they wrote unless the page has gone by then.
 */
import { computed, onScopeDispose, shallowRef } from 'vue'
import type { MomentPost } from '../../../contract/characters/moments.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { buys, openRequests } from '../../shell/requests/openRequests.ts'
import { refusalText } from '../../shell/requests/replies.ts'
import { sentSurely } from '../../shell/requests/sentSurely.ts'
import { useWrite } from '../../shell/requests/useWrite.ts'
import { momentsClient, passOver } from './momentsClient.ts'
import {
  type MomentCommentTarget,
  normalised,
  OWN_POST,
  timesSaid,
  withLike,
  withLocalComment,
} from './posts.ts'
import type { useCharacterView } from './profile/useCharacterView.ts'
import { PAGE_SIZE, useFeed } from './useFeed.ts'

/** How long characters get to react to the user's post, and to answer under their own. */
const REACTIONS_MS = 8000
const ANSWER_MS = 6000

const COMMENT = 'moment-comment'

const toastFailure = (fallback: string) => (failure: unknown) =>
  showToast(refusalText(failure, fallback), 'error')

/** The feed, the open post, and what the user does to posts wherever they are shown. */
export function usePosts(view: ReturnType<typeof useCharacterView>, refreshStatus: () => unknown) {
  // The copy from when the post was opened. It keeps the post on show when a new filter or a
  // reload takes it out of the feed.
  const remembered = shallowRef<MomentPost>()
  const listed = () => feed.posts.value.find(({ id }) => id === remembered.value?.id)
  const feed = useFeed(() => {
    // A page that holds the open post has just refreshed it. Otherwise it is fetched singly, and
    // with no post open nothing happens.
    if (!listed()) void refreshDetail()
  })
  const detail = computed((): MomentPost | undefined => listed() ?? remembered.value)
  const { write } = useWrite()

  const timers = new Set<ReturnType<typeof setTimeout>>()
  let isEnded = false
  function later(ms: number, step: () => unknown) {
    // A write can finish after the page was left, and a timer set then would never be cleared.
    if (!isEnded) timers.add(setTimeout(step, ms))
  }
  onScopeDispose(() => {
    isEnded = true
    for (const timer of timers) clearTimeout(timer)
  })

  /** Changes every copy of a post; undefined takes it away. */
  function change(id: string, step: (post: MomentPost) => MomentPost | undefined) {
    // `flatMap` lets one step both replace and remove: a post takes its old place, and undefined
    // becomes an empty array, which leaves nothing.
    for (const list of [feed.posts, view.posts])
      list.value = list.value.flatMap((post) => (post.id === id ? (step(post) ?? []) : post))
    if (remembered.value?.id === id) remembered.value = step(remembered.value)
  }

  async function reloadPost(id: string) {
    const fresh = await momentsClient.post(id).catch(passOver)
    if (fresh) change(id, () => normalised(fresh))
  }

  async function refreshDetail() {
    if (remembered.value) await reloadPost(remembered.value.id)
  }

  function like(author: string, id: string) {
    if (author === OWN_POST) return showToast('这是你自己的动态，不能点赞自己哦', 'info')
    // The copy on show decides which way the like goes. A post found nowhere counts as not liked.
    const shown = [detail.value, ...view.posts.value, ...feed.posts.value].find((post) => post?.id === id)
    const toggle = async () => {
      const isLiked = await momentsClient.like(author, id, !shown?.liked_by_me)
      // Takes the state that the service answered with, which may differ from the one asked for.
      change(id, (post) => withLike(post, isLiked))
      refreshStatus()
    }
    void write(toggle, toastFailure('操作失败'), `like ${id}`)
  }

  /** A comment that got no answer stands once, however late it is sent again while the page is open. */
  const commenting = buys(COMMENT)
  openRequests.close(COMMENT)

  /** True when the service has the comment. */
  function comment({ post, agentId, parentId }: MomentCommentTarget, text: string) {
    const { id, only_you } = post
    const isOwn = agentId === OWN_POST
    // With one page at most, the whole first page is reloaded. Beyond that just this post is, and
    // the further pages stay as they are.
    const reload = () => (feed.posts.value.length <= PAGE_SIZE ? feed.loadFirst() : reloadPost(id))
    const send = async () => {
      const draft = { post_id: id, content: text, parent_id: parentId }
      const sent = isOwn
        ? momentsClient.commentOwnPost(commenting, draft)
        : momentsClient.comment(commenting, agentId, draft)
      // Who took a comment that has arrived for a failure would write it twice
      await sentSurely(sent, async () => {
        const stored = await momentsClient.post(id)
        // Counts instead of searching, because the user may have written the same words before. If
        // `post` held the text once, the stored post must hold it twice to prove that this comment
        // arrived.
        return stored && timesSaid(stored, text) > timesSaid(post, text)
      })
      // Reached when the comment is known to have arrived. A failure throws before this line and
      // leaves the request open for another try.
      openRequests.close(COMMENT)
      change(id, (post) => withLocalComment(post, text, parentId))
      const readers = only_you ? '仅你可见' : 'AI 们会看到'
      showToast(isOwn ? `评论已发出，${readers}` : '评论已发送，ta 正在回复…', 'success')
      if (isOwn) return later(REACTIONS_MS, reload)
      refreshStatus()
      // An open character view is left out, since the page's timer reloads its posts.
      later(ANSWER_MS, () => view.slug.value || reload())
    }
    return write(send, toastFailure('评论失败'), `comment ${id} ${text}`)
  }

  async function remove(id: string) {
    // The post stays in the lists until the service has removed it.
    if (!(await write(() => momentsClient.remove(id), toastFailure('删除失败'), `remove ${id}`))) return
    change(id, () => undefined)
    showToast('已删除', 'success')
  }

  function togglePin({ id, pinned: wasPinned }: MomentPost) {
    const toggle = async () => {
      const pinned = await momentsClient.pin(id, !wasPinned)
      change(id, (post) => ({ ...post, pinned }))
      showToast(pinned ? '已置顶' : '已取消置顶', 'success')
      // Pinning moves a post within the feed, so the first page is loaded again. With a post open,
      // that post alone is refreshed.
      void (remembered.value ? refreshDetail() : feed.loadFirst())
    }
    return write(toggle, toastFailure('操作失败'), `pin ${id}`)
  }

  return {
    feed,
    detail,
    refreshDetail,
    openDetail(post: MomentPost) {
      // The copy that was tapped shows at once, and the stored post replaces it when it arrives.
      remembered.value = post
      void refreshDetail()
    },
    closeDetail() {
      remembered.value = undefined
    },
    like,
    comment,
    remove,
    togglePin,
    published() {
      void feed.loadFirst()
      // The first load brings the post itself, this one the reactions that have come in by then.
      later(REACTIONS_MS, feed.loadFirst)
    },
  }
}
