/*
 * Holds the drawn pictures of one character as reactive state, together with the calls that fill
 * and change it. Nothing is fetched until load is called; a change of the key empties the state
 * and makes a load under way stale. Outcomes go to the reports that the caller hands in, so no
 * message but the question before a deletion is worded here.
 */
import { type MaybeRefOrGetter, reactive, toValue, watch } from 'vue'
import type { GeneratedImage } from '../../../contract/characters/skill.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { askConfirm } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { pictureClient } from './pictureClient.ts'

/** Each editor reports outcomes in its own words. */
interface GeneratedPictureReports {
  /** The list was asked for before the character was saved. */
  noCharacter?: () => void
  loadFailed: (reason: string) => void
  deleted: () => void
  deleteFailed: (reason: string) => void
}

export type GeneratedPictures = ReturnType<typeof useGeneratedPictures>

/** The pictures that the service has drawn for a character. They are loaded on request and dropped when `key` changes. */
export function useGeneratedPictures(key: MaybeRefOrGetter<string>, reports: GeneratedPictureReports) {
  const latest = useLatest()
  const state = reactive({
    images: [] as GeneratedImage[],
    isLoading: false,
    isLoaded: false,
    viewed: undefined as GeneratedImage | undefined,
  })

  function clear() {
    latest.cancel()
    Object.assign(state, { images: [], isLoading: false, isLoaded: false, viewed: undefined })
  }
  // The sync flush empties the list within the key's assignment. A later flush could show the old
  // pictures under the new key, or cancel a load that the owner begins right after the change.
  watch(() => toValue(key), clear, { flush: 'sync' })

  async function load() {
    if (!toValue(key)) return reports.noCharacter?.()
    const isLatest = latest.begin()
    state.isLoading = true
    try {
      const images = await pictureClient.listGenerated(toValue(key))
      if (isLatest()) Object.assign(state, { images, isLoaded: true })
    } catch (failure) {
      if (isLatest()) reports.loadFailed(failureText(failure, '网络错误'))
    }
    // A stale load leaves the flag alone, since it now belongs to a newer load or was reset by
    // clear.
    if (isLatest()) state.isLoading = false
  }

  async function remove({ filename }: GeneratedImage) {
    // Taken before the question is asked, since the key may change while the dialog is open and
    // the deletion must go to the character whose picture was chosen.
    const owner = toValue(key)
    const question = `确定删除这张图片？\n${filename}`
    if (!(await askConfirm(question, { icon: '🗑️', title: '删除图片', danger: true }))) return
    try {
      await pictureClient.deleteGenerated(owner, filename)
      state.images = state.images.filter((image) => image.filename !== filename)
      if (state.viewed?.filename === filename) state.viewed = undefined
      reports.deleted()
    } catch (failure) {
      reports.deleteFailed(failureText(failure, '网络错误'))
    }
  }

  function view(image?: GeneratedImage) {
    state.viewed = image
  }

  return Object.assign(state, { load, remove, view, clear })
}
