import { voiceCatalogueOf } from '../../../contract/chat/publicVoice.ts'
import { idOf, recordOf, textOf } from '../../../contract/fields.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { openRequests } from '../../shell/requests/openRequests.ts'
import { failureText, Refusal } from '../../shell/requests/replies.ts'
import type { Effect } from '../../shell/requests/writeKeys.ts'
import { isAudio } from '../voice/isAudio.ts'

/** The fields of a reply whose status is "ok". Any other rejects with its error, else with `fallback`. */
async function accepted(request: Promise<unknown>, fallback: string) {
  const reply = recordOf(await request)
  if (reply.status !== 'ok') throw new Refusal({ error: reply.error || fallback })
  return reply
}

interface NewVoice {
  name: string
  intro: string
  creator: string
}

export const studioClient = {
  catalogue: () => accepted(apiClient.mimoVoices(), '声音服务器没有返回数据').then(voiceCatalogueOf),
  optimize: async (desc: string, rewriting: Effect) =>
    textOf((await accepted(apiClient.mimoOptimizeDesc(desc, rewriting), '优化失败')).desc),
  async design(desc: string) {
    const body = await apiClient.mimoVoiceDesign(desc)
    if (isAudio(body)) return body
    const reply: unknown = await new Response(body).json().catch(() => undefined)
    throw new Refusal(reply)
  },
  /**
   * The same `attempt` until an answer comes: the service then renames what it has published instead of adding to it. What
   * was taken back since is published anew.
   */
  async publish(voice: NewVoice & { desc: string }): Promise<string> {
    const purpose = `voice-publishing_${voice.desc}`
    const isRepeat = openRequests.find(purpose) !== undefined
    const attempt = openRequests.open(purpose, voice.desc)
    const id = idOf((await accepted(apiClient.mimoVoiceDesignPublish({ ...voice, attempt }), '发布失败')).id)
    const isPublic =
      !isRepeat ||
      (await studioClient.catalogue()).items.some((one) => one.id === id && one.status !== 'unlisted')
    openRequests.close(purpose)
    return isPublic ? id : studioClient.publish(voice)
  },
  upload: async (sample: File) =>
    textOf((await accepted(apiClient.mimoUpload(sample, sample.name || 'sample'), '上传失败')).object_key),
  clone: async (voice: NewVoice & { sample_key: string }) =>
    idOf((await accepted(apiClient.mimoClone(voice), '提交克隆失败')).id),
  unpublish: (id: string, type: string, creator: string) =>
    accepted(apiClient.mimoUnpublish(id, type, creator), '下架失败'),
  remove: (id: string) => accepted(apiClient.mimoDeleteVoice(id), '删除失败'),
}

/** The service's error text in any language, else a description of the network failure. */
export const reasonOf = (failure: unknown, fallback = '网络错误') =>
  (failure instanceof Refusal && failure.message) || failureText(failure, fallback)

/** Makes a handler that shows a failure as a toast, prefixed with `lead`. */
export const toastAfter = (lead: string, fallback?: string) => (failure: unknown) =>
  showToast(`${lead}：${reasonOf(failure, fallback)}`, 'error')
