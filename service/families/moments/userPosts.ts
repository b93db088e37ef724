/*
 * Turns a request into a checked draft and stores what the user does in the feed: posts, comments
 * and removals. `readDraft` brings JSON and form bodies to one shape, which `publish` and
 * `describePictures` then take. Describing comes after publishing, since it needs the post's id,
 * and it waits for a model, which the other writes don't. Characters don't react here: `publish`
 * and `comment` only queue tasks that are due at once.
 */
import type { Context } from 'hono'
import * as v from 'valibot'
import { momentLimits, visibilities } from '../../../contract/characters/moments.ts'
import { checkedBody, checkedForm, fileList } from '../../guards/checkedBody.ts'
import { pictureKind } from '../../guards/pictures.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { UploadedFile } from '../../guards/requestBody.ts'
import type { Service } from '../../service.ts'
import { usage } from '../../store/accounts/usage.ts'
import { characters } from '../../store/characters/characters.ts'
import { files } from '../../store/files.ts'
import { type FullPost, momentPosts } from '../../store/life/momentPosts.ts'
import { momentTasks } from '../../store/life/momentTasks.ts'
import { fileAddress } from '../files.ts'
import { pictureEngine } from '../image/pictureEngine.ts'
import { noPicture } from '../image/uploadedPicture.ts'
import { PICTURE_PURPOSE } from './activity.ts'
import { audience } from './audience.ts'
import { momentPlans } from './plans.ts'
import { picturesOf } from './records.ts'

const Ids = v.pipe(v.array(v.string()), v.maxLength(500))
/**
 * A form field is a single string, so the ids come joined by commas: 'a,,b' gives ['a', 'b'], and
 * a missing field gives an empty list. The limit applies to the list after splitting.
 */
const JoinedIds = v.pipe(
  v.optional(v.string(), ''),
  v.transform((ids) => ids.split(',').filter(Boolean)),
  Ids,
)
/**
 * The text is trimmed and its line breaks are shortened before the length is checked, so 'a\r\nb '
 * counts as three characters. Blank text ends up empty, which `readDraft` relies on when it looks
 * for a post with nothing in it.
 */
const common = {
  // A form turns each line break into two characters
  content: v.pipe(
    v.optional(v.string(), ''),
    v.transform((text) => text.replaceAll('\r\n', '\n').trim()),
    v.maxLength(momentLimits.postText),
  ),
  visibility: v.optional(v.picklist(visibilities), 'public'),
}
const TextPost = v.object({ ...common, blocked_ids: v.optional(Ids, []), mention_ids: v.optional(Ids, []) })
const PicturePost = v.object({
  ...common,
  blocked_ids: JoinedIds,
  mention_ids: JoinedIds,
  images: v.pipe(v.optional(fileList, []), v.maxLength(momentLimits.pictures)),
})

/**
 * The kind is told from the bytes and brings the `type` and `ending` that `publish` needs. One
 * file of no known kind refuses the whole draft.
 */
function pictureIn({ bytes }: UploadedFile) {
  const kind = pictureKind(bytes)
  if (!kind) throw new Refusal(400, noPicture.error)
  return { bytes, ...kind }
}

/** A new post from a JSON body, or from a form when it has pictures. */
export async function readDraft(c: Context) {
  // A request without the header is read as JSON.
  const isForm = c.req.header('content-type')?.startsWith('multipart/form-data')
  const { images, ...fields } = isForm
    ? await checkedForm(c, PicturePost)
    : { ...(await checkedBody(c, TextPost)), images: [] }
  if (!fields.content && images.length === 0) throw new Refusal(400, '写点什么，或选一张图片')
  return { ...fields, pictures: images.map(pictureIn) }
}

type Draft = Awaited<ReturnType<typeof readDraft>>

/** What the user writes into the feed, and whom it calls to react. The writes expect a running transaction. */
export function userPosts(service: Service) {
  const { store, now } = service
  const records = store.use(characters)
  const posts = store.use(momentPosts)
  const tasks = store.use(momentTasks)
  const stored = store.use(files)
  const plans = momentPlans(service)
  const { characterMaySee } = audience(service)

  // The order matters: the post holds the addresses of its pictures, so these are stored first,
  // and the marks and tasks for the characters need the post's id.
  function publish(account: number, draft: Draft) {
    const pictures = draft.pictures.map(({ bytes, type, ending }) =>
      fileAddress(stored.add(account, { purpose: PICTURE_PURPOSE, type, bytes }, now()), ending),
    )
    const isPrivate = draft.visibility === 'only_user'
    const post = posts.add(account, { character: null, content: draft.content, pictures, isPrivate }, now())
    for (const character of records.list(account)) {
      // Blocking wins over mentioning
      if (draft.blocked_ids.includes(character.key)) {
        posts.address(post, character.id, 'blocked')
        continue
      }
      // A mention is recorded even on a private post, but such a post calls nobody. On a public
      // one a mentioned character reacts even if its moments are off or paused; the others react
      // only while theirs are running.
      const isMentioned = draft.mention_ids.includes(character.key)
      if (isMentioned) posts.address(post, character.id, 'mentioned')
      if (!isPrivate && (isMentioned || plans.isRunning(character)))
        tasks.add(character.id, 'react', now(), post)
    }
    store.use(usage).count(account, 'moment', now())
    return post
  }

  /** Lets a vision model, if there is one, tell the characters what the first picture shows. */
  async function describePictures(account: number, post: number, { pictures: [first], visibility }: Draft) {
    // Only the first picture is described, and a post for the user alone isn't shown to the model
    // at all. Without a description the topic stays unset, and the characters learn just that
    // there are pictures.
    const seen =
      first && visibility === 'public' && (await pictureEngine(service).describe(account, first.bytes))
    if (seen) posts.setTopic(post, seen)
  }

  /** The post's author answers, and so does whoever was spoken to. Else it is the character who spoke there last. */
  function comment(post: FullPost, content: string, parentId: number | undefined) {
    // A parent that isn't among this post's comments is dropped, and the comment is stored at the
    // top level.
    const parent = post.comments.find(({ id }) => id === parentId)
    const added = posts.comment(post.id, null, parent?.id ?? null, content, now())
    // Null ids, which are the user's own, fall out, and the set merges doubles: replying to
    // character 5 under a post by 5 queues one answer, not two.
    const addressed = new Set(
      [post.character_id, parent?.character_id].filter((id) => typeof id === 'number'),
    )
    // This is the user talking under their own post, at the top level or below their own comment.
    // The last commenter who still runs and may see the post answers, else the first such
    // character in the list. If there is none, nobody is called.
    if (addressed.size === 0) {
      const readers = records
        .list(post.account_id)
        .filter((one) => plans.isRunning(one) && characterMaySee(one, post))
      const last = post.comments.findLast(({ character_id }) => readers.some(({ id }) => id === character_id))
      const reader = last?.character_id ?? readers[0]?.id
      if (reader !== undefined) addressed.add(reader)
    }
    for (const character of addressed) tasks.add(character, 'answer', now(), post.id, added)
  }

  function remove(post: FullPost) {
    posts.remove(post.id)
    // The addresses come from the row in memory, so they are still known after the post is gone.
    for (const address of picturesOf(post)) {
      const file = stored.find(post.account_id, /^\/api\/files\/([\w-]+)/.exec(address)?.[1] ?? '')
      // Files kept for another purpose stay, even when a post points to them.
      if (file?.purpose === PICTURE_PURPOSE) stored.remove(file.account, file.id)
    }
  }

  return { publish, describePictures, comment, remove }
}
