import { reactive } from 'vue'
import { defaultModelEntry, isDefaultModel } from '../../../contract/defaultModel.ts'
import type { ModelEntry } from '../../../contract/settings.ts'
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
    /** Counts the loads: each one starts the cards afresh. */
    loads: 0,
  })
  const notes = { models: useNote(), vision: useNote(), image: useNote(), restore: useNote() }

  async function load() {
    try {
      const { models, active_model_id = '', vision_model, wan_model } = await readSettings()
      if (models) Object.assign(draft, { models, activeId: active_model_id })
      Object.assign(draft.vision, vision_model)
      // Enabled without an address is the service's own picture model: the preset's address must not replace it
      if (wan_model) draft.image = { enabled: false, model_id: '', api_key: '', base_url: '', ...wan_model }
      draft.loads++
    } catch {
      showToast('加载模型配置失败', 'error')
    }
  }

  async function save(fields: AppSettings, note: ReturnType<typeof useNote>, failedText: string) {
    try {
      await changeSettings((settings) => ({ ...settings, ...fields }))
      note.show('已保存', SAVED_MS)
    } catch (failure) {
      note.show('')
      alert(`保存失败: ${reasonOf(failure)}`)
      showToast(`${failedText}: ${reasonOf(failure)}`, 'error')
    }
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
    saveModels: () =>
      save({ models: draft.models, active_model_id: draft.activeId }, notes.models, '保存模型配置失败'),
    saveVision: () => save({ vision_model: { ...draft.vision } }, notes.vision, '保存图像识别配置失败'),
    saveImage: () => save({ wan_model: { ...draft.image } }, notes.image, '保存图像生成配置失败'),
  }
}
