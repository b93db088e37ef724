import { computed, reactive, ref, shallowRef, watch } from 'vue'
import {
  type MomentPost,
  type MomentVisibility,
  momentLimits,
  USER,
} from '../../../../contract/characters/moments.ts'
import { textsOf } from '../../../../contract/fields.ts'
import { newKey } from '../../../kit/ids.ts'
import { scalePicture, toDataUrl } from '../../../kit/pictures.ts'
import { callNative } from '../../../shell/native/nativeBridge.ts'
import { showToast } from '../../../shell/notices/notices.ts'
import { perhapsPublicText, Refusal, refusalText } from '../../../shell/requests/replies.ts'
import { sentSurely } from '../../../shell/requests/sentSurely.ts'
import { useWrite } from '../../../shell/requests/useWrite.ts'
import { under } from '../../../shell/requests/writeKeys.ts'
import { userStore } from '../../../shell/stores/userStore.ts'
import { momentsClient } from '../momentsClient.ts'
import { PAGE_SIZE } from '../useFeed.ts'

/** The service takes 20 MB at once, which a few photos of a phone's camera exceed. */
const LARGEST_UPLOAD = 19_000_000
const SCALED_SIDE = 2048

interface Audience {
  visibility: MomentVisibility
  blocked: string[]
  mentioned: string[]
}

async function withinUploadLimit(files: File[]): Promise<Blob[]> {
  if (files.reduce((sum, { size }) => sum + size, 0) <= LARGEST_UPLOAD) return files
  const scaled = []
  // One at a time: each decoded photo takes some 50 MB
  for (const file of files) scaled.push(await scalePicture(file, { side: SCALED_SIDE }))
  return scaled
}

/** One new post, from the opening of the composer until it is sent or dropped. */
export function useComposer() {
  const text = ref('')
  const pictures = shallowRef<{ file: File; preview: string }[]>([])
  const audience = reactive<Audience>({ visibility: 'public', blocked: [], mentioned: [] })
  const { write, isBusy: isPosting } = useWrite()

  /** A post whose answer was lost isn't published a second time, unless it was changed meanwhile. */
  let key = ''
  const renewKey = () => {
    key = newKey('w-')
  }
  watch([text, pictures, () => ({ ...audience })], renewKey, { flush: 'sync', immediate: true })

  const hasRoom = computed(() => pictures.value.length < momentLimits.pictures)
  const isEmpty = computed(() => !text.value.trim() && pictures.value.length === 0)
  const summary = computed(() =>
    [
      audience.visibility === 'only_user' && '仅你可见',
      audience.blocked.length > 0 && `屏蔽${audience.blocked.length}`,
      audience.mentioned.length > 0 && `@${audience.mentioned.length}`,
    ]
      .filter(Boolean)
      .join(' '),
  )

  /** Call it within the file input's change handler: only then does the native side have the previews. */
  function addPictures(files: File[]) {
    if (files.length === 0) return
    const previews = textsOf(callNative('getPendingPickBase64'))
    for (const [place, file] of files.slice(0, momentLimits.pictures - pictures.value.length).entries()) {
      const add = (preview: string) => {
        // A second choice can overtake files that are still being read
        if (hasRoom.value) pictures.value = [...pictures.value, { file, preview }]
      }
      const given = previews[place]
      if (given) add(given)
      else toDataUrl(file).then(add, () => {}) // A file that can't be read is left out
    }
  }

  function removePicture(place: number) {
    pictures.value = pictures.value.toSpliced(place, 1)
  }

  const ownPosts = async () => (await momentsClient.feed(USER, 0, PAGE_SIZE)).posts
  /** The posts that aren't this one; undefined when nobody can tell. */
  const otherPosts = ownPosts().then(
    (posts) => new Set(posts.map(({ id }) => id)),
    () => undefined,
  )
  /** Only the answer may have been lost. Who made the post private then would have a public one besides. */
  async function isOut({ content, visibility }: Pick<MomentPost, 'content' | 'visibility'>) {
    const others = await otherPosts
    const isThis = (post: MomentPost) => post.content === content && post.visibility === visibility
    const found = others && (await ownPosts()).find((post) => isThis(post) && !others.has(post.id))
    if (found) others.add(found.id)
    return found !== undefined
  }
  /** What others may see although no answer came. */
  let lost: { content: string; visibility: MomentVisibility; key: string } | undefined
  let isEarlierOut = false

  async function publish() {
    if (isEmpty.value) return false
    const draft = {
      content: text.value.trim(),
      visibility: audience.visibility,
      blocked_ids: audience.blocked,
      mention_ids: audience.mentioned,
      userName: userStore.username,
    }
    const isPrivate = draft.visibility === 'only_user'
    const sentUnder = key
    const isPublished = await write(
      async () => {
        const files = await withinUploadLimit(pictures.value.map(({ file }) => file))
        if (lost && lost.key !== sentUnder && (await isOut(lost))) isEarlierOut = true
        await sentSurely(momentsClient.publish(under(sentUnder), draft, files), () => isOut(draft))
      },
      (failure) => {
        if (!isPrivate && !(failure instanceof Refusal)) lost = { ...draft, key: sentUnder }
        // The user must not take it for unseen while the characters already read it
        const maybePublic = isPrivate ? undefined : perhapsPublicText(failure)
        showToast(maybePublic ?? refusalText(failure, '发布失败'), 'error')
      },
    )
    if (isPublished) showToast(`✅ 已发布！${isPrivate ? '仅你可见' : 'AI 们会来点赞评论'}`, 'success')
    if (isPublished && isEarlierOut) showToast('改动前的那条也公开发出去了，不想留就去删掉它', 'error')
    return isPublished
  }

  return {
    text,
    pictures,
    audience,
    summary,
    hasRoom,
    isEmpty,
    isPosting,
    addPictures,
    removePicture,
    publish,
  }
}
