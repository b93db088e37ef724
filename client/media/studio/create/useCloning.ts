import { reactive, shallowRef } from 'vue'
import { adultsOnly } from '../../../../contract/account/identity.ts'
import { LARGEST_VOICE_SAMPLE, type PublicVoice } from '../../../../contract/chat/publicVoice.ts'
import { sleep } from '../../../kit/time.ts'
import { requireAdult } from '../../../shell/compliance/ageAnswer.ts'
import { showToast } from '../../../shell/notices/notices.ts'
import { MAYBE_PAID, openRequests } from '../../../shell/requests/openRequests.ts'
import { Refusal } from '../../../shell/requests/replies.ts'
import { useWrite } from '../../../shell/requests/useWrite.ts'
import type { Catalogue } from '../browse/useCatalogue.ts'
import { agreesToPublish, creatorName, fetchProfilePhone } from '../creator.ts'
import { studioClient, toastAfter } from '../studioClient.ts'
import { convertCloneSample, isVideo } from './cloneSample.ts'

const MOST_POLLS = 40
const POLL_MS = 1500

/** Each recording of its own: cloning another one meanwhile must not make a lost clone forgotten, and paid again. */
const purposeOf = ({ name, size, lastModified }: File) => `voice-clone_${name} ${size} ${lastModified}`

/**
 * The service's key of the recording. It makes one voice of each, so a clone whose answer was lost is asked for with the
 * same one and isn't paid twice, also under a corrected name.
 */
const uploaded = async (recording: File) =>
  openRequests.find(purposeOf(recording))?.about ?? studioClient.upload(await convertCloneSample(recording))

export type CloneResult = Pick<PublicVoice, 'id' | 'name' | 'intro' | 'type'>

/** The clone tab: a recording is uploaded, and its job followed in the catalogue. */
export function useCloning(catalogue: Catalogue) {
  const form = reactive({ name: '', intro: '' })
  const file = shallowRef<File>()
  const result = shallowRef<CloneResult>()
  const { write, isBusy: isCloning } = useWrite()

  function pickCloneFile(picked?: File) {
    const isRefused = picked && isVideo(picked)
    file.value = isRefused ? undefined : picked
    if (isRefused) showToast('仅支持音频，请先把视频转成 MP3 再上传', 'error')
  }

  /** Undefined when the job takes too long; its voice still turns up among the published ones. */
  async function finishedJob(id: string) {
    for (let poll = 0; poll < MOST_POLLS; poll++) {
      await sleep(POLL_MS)
      if (catalogue.isClosed()) return
      await catalogue.loadVoiceCatalogue()
      const item = catalogue.items.value.find((one) => one.id === id)
      if (item?.status === 'ready' || item?.status === 'failed') return item
    }
  }

  async function submit(name: string, recording: File) {
    await fetchProfilePhone()
    if (recording.size > LARGEST_VOICE_SAMPLE) return showToast('文件超过 10MB 限制', 'error')
    showToast('正在上传音频…', 'info')
    const sample_key = await uploaded(recording)
    const purpose = purposeOf(recording)
    openRequests.open(purpose, sample_key)
    const voice = { name, intro: form.intro.trim(), creator: creatorName(), sample_key }
    const id = await studioClient.clone(voice).catch((failure) => {
      if (!(failure instanceof Refusal)) throw new Error(MAYBE_PAID)
      openRequests.close(purpose)
      throw failure
    })
    openRequests.close(purpose)
    showToast('克隆任务已提交，正在生成（10~30秒）…', 'info')
    const item = await finishedJob(id)
    if (!item) return
    if (item.status === 'failed') return showToast(`❌ 克隆失败：${item.error || '未知原因'}`, 'error')
    result.value = { id, name, intro: form.intro.trim(), type: 'clone' }
    showToast('✅ 克隆生成完成，先听一下，再存进我的声音', 'success')
  }

  async function cloneVoice() {
    if (!requireAdult(adultsOnly.cloneVoice) || !(await agreesToPublish())) return
    const name = form.name.trim()
    const recording = file.value
    if (!name) return showToast('请填写音色名字', 'error')
    if (!recording) return showToast('请选择音频或视频文件', 'error')
    await write(() => submit(name, recording), toastAfter('克隆失败'))
  }

  return { form, file, result, isCloning, pickCloneFile, cloneVoice }
}
