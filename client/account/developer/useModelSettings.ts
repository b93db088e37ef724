/*
 * Keeps an editable draft of the model settings beside a baseline of what was last read or saved;
 * the difference between the two is what the user changed. A save applies just that difference to
 * the settings that `changeSettings` hands over, so changes from another device survive. Models
 * are compared with `read`, vision and image through `trackEdits`. One load must succeed before a
 * card can be saved.
 */
import { reactive } from 'vue'
import { defaultModelEntry, isDefaultModel } from '../../../contract/account/defaultModel.ts'
import type { ModelEntry } from '../../../contract/account/settings.ts'
import { copyOf, trackEdits, withListEdits } from '../../kit/edits.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { type AppSettings, changeSettings, readSettings } from '../../shell/settings.ts'
import { reasonOf } from './developerClient.ts'
import { IMAGE_PROVIDER_URL, newModelEntry } from './models.ts'
import { useNote } from './useNote.ts'

const SAVED_MS = 2000
const RESTORED_MS = 3000

/** The model part of the settings, edited on the page until it is saved. */
export function useModelSettings() {
  const draft = reactive({
    models: [] as ModelEntry[],
    activeId: '',
    vision: { model_id: '', api_key: '', base_url: '' },
    image: { enabled: false, model_id: 'wan2.6-image', api_key: '', base_url: IMAGE_PROVIDER_URL },
    /** Counts the loads: each one starts the cards afresh. Before the first there is nothing to edit. */
    loads: 0,
    hasFailed: false,
  })
  const edits = { vision: trackEdits(draft.vision), image: trackEdits(draft.image) }
  /** The models as they were read, or last saved. */
  let read = { models: [] as ModelEntry[], activeId: '' }
  const notes = { models: useNote(), vision: useNote(), image: useNote(), restore: useNote() }

  function showModels({ models = [], active_model_id = '' }: AppSettings) {
    // Has to run before `read` is replaced. An active id equal to the one last read wasn't changed
    // here and follows the service; a different one is an unsaved choice and stays.
    if (draft.activeId === read.activeId) draft.activeId = active_model_id
    draft.models = withListEdits(models, read.models, draft.models)
    // The draft may hold the very entries of `models`; without a copy, typing would alter the
    // baseline too and no edit would be found.
    read = { models: copyOf(models), activeId: active_model_id }
  }

  async function load() {
    draft.hasFailed = false
    try {
      const settings = await readSettings()
      const { vision_model, wan_model } = settings
      showModels(settings)
      // Fields that the service leaves out keep the draft's value, and a missing `vision_model`
      // adds nothing to the spread.
      edits.vision.read({ ...draft.vision, ...vision_model })
      // Enabled without an address is the service's own picture model: the preset's address must not replace it
      const noPreset = { enabled: false, model_id: '', api_key: '', base_url: '' }
      edits.image.read(wan_model ? { ...noPreset, ...wan_model } : { ...draft.image })
      draft.loads++
    } catch {
      draft.hasFailed = true
      showToast('加载模型配置失败', 'error')
    }
  }

  async function save(
    change: (settings: AppSettings) => AppSettings,
    note: ReturnType<typeof useNote>,
    failedText: string,
  ) {
    if (draft.loads === 0) return // What couldn't be read would be erased
    try {
      // `change` returns only its own part, computed from the settings given here and not from
      // those on the page; the other parts pass through as they are.
      const saved = await changeSettings((settings) => ({ ...settings, ...change(settings) }))
      note.show('已保存', SAVED_MS)
      return saved
    } catch (failure) {
      note.show('')
      alert(`保存失败: ${reasonOf(failure)}`)
      showToast(`${failedText}: ${reasonOf(failure)}`, 'error')
    }
  }

  async function saveModels() {
    // Taken before the request starts: what is typed while it runs is neither sent nor recorded as
    // saved, so it still counts as an edit.
    const [models, activeId] = [copyOf(draft.models), draft.activeId]
    // Example for the active id: with "a" read and "a" still in the draft, a stored "b" is kept;
    // with "c" in the draft, "c" is sent.
    const change = ({ models: stored = [], active_model_id = '' }: AppSettings) => ({
      models: withListEdits(stored, read.models, models),
      active_model_id: activeId === read.activeId ? active_model_id : activeId,
    })
    if (await save(change, notes.models, '保存模型配置失败')) read = { models, activeId }
  }

  async function saveVision() {
    const changes = edits.vision.changes()
    const whole = { ...draft.vision }
    // Later spreads win: the draft fills gaps, stored fields override it, and fields edited here
    // override those.
    const change = ({ vision_model }: AppSettings) => ({
      vision_model: { ...whole, ...vision_model, ...changes },
    })
    if (await save(change, notes.vision, '保存图像识别配置失败')) edits.vision.saved(changes)
    else edits.vision.leftUnanswered(changes) // It may be stored
  }

  async function saveImage() {
    const changes = edits.image.changes()
    const whole = { ...draft.image }
    const change = ({ wan_model }: AppSettings) => ({ wan_model: { ...whole, ...wan_model, ...changes } })
    if (await save(change, notes.image, '保存图像生成配置失败')) edits.image.saved(changes)
    else edits.image.leftUnanswered(changes) // It may be stored
  }

  async function restoreDefault() {
    try {
      if ((await readSettings()).models?.some(isDefaultModel)) {
        return notes.restore.show('✅ 商汤默认模型已在列表中', RESTORED_MS)
      }
      const added = { ...defaultModelEntry, id: `model-sensenova-${Date.now()}` }
      await changeSettings(({ models = [], active_model_id = '', ...others }) => ({
        ...others,
        active_model_id,
        models: models.some(isDefaultModel) ? models : [...models, added], // A second tap may have been faster
      }))
      // The entry was added to the service's settings and not to the draft. Loading brings it in
      // and keeps unsaved edits.
      await load()
      notes.restore.show('✅ 已添加', RESTORED_MS)
    } catch (failure) {
      notes.restore.show(`❌ 操作失败：${reasonOf(failure)}`)
      showToast(`填充模型失败: ${reasonOf(failure)}`, 'error')
    }
  }

  return {
    draft,
    notes,
    load,
    restoreDefault,
    addModel: () => draft.models.push(newModelEntry()),
    saveModels,
    saveVision,
    saveImage,
  }
}
