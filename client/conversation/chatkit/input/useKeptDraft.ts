import { onMounted, onScopeDispose, type Ref } from 'vue'
import { recordOf, textOf } from '../../../../contract/fields.ts'
import { tabStorage } from '../../../kit/storage.ts'

/** A text that wasn't sent outlives a reload, such as the one by which this tab gives way to a newer one. */
export function useKeptDraft(draft: Ref<string>) {
  const place = location.hash
  function keep() {
    if (draft.value && location.hash === place)
      tabStorage.setJson('rerev_draft', { place, text: draft.value })
  }
  window.addEventListener('pagehide', keep)
  onScopeDispose(() => window.removeEventListener('pagehide', keep))

  onMounted(() => {
    const kept = recordOf(tabStorage.json('rerev_draft'))
    tabStorage.remove('rerev_draft')
    if (kept.place === place) draft.value ||= textOf(kept.text)
  })
}
