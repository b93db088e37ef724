import { computed, onMounted, ref } from 'vue'
import { idOf, recordOf } from '../../../contract/fields.ts'
import { hasFailedLoads } from '../../kit/failedLoads.ts'
import { deviceStorage, tabStorage } from '../../kit/storage.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { loadPickerCharacters, type PickerCharacter } from './pickerCharacters.ts'

const HAND_OVER = 'life_agent'
const LAST_CHOSEN = 'life_last_agent'

/** Names the character that the life page or the diary page opens with next. False when it can't be stored. */
export const handOverCharacter = (id: string, name = id) =>
  tabStorage.setJson(HAND_OVER, { id, agent_id: id, name })

function takePreferredId(): string {
  const { id, agent_id, slug } = recordOf(tabStorage.json(HAND_OVER))
  const handed = idOf(id) || idOf(agent_id) || idOf(slug)
  if (!handed) return deviceStorage.text(LAST_CHOSEN) ?? ''
  tabStorage.remove(HAND_OVER)
  return handed
}

/** The list behind a page's picker and the choice in it. `chosen` follows every choice, also a repeated one. */
export function useCharacterChoice(chosen: (id: string) => void) {
  const characters = ref<PickerCharacter[]>([])
  const selected = ref('')
  const isListLoading = ref(true)
  const character = computed(() => characters.value.find(({ slug }) => slug === selected.value))
  const latest = useLatest()
  const isListMissing = computed(() => characters.value.length === 0 && hasFailedLoads.value)
  const preferred = takePreferredId()

  async function loadCharacters() {
    const isOpen = latest.begin()
    characters.value = await loadPickerCharacters()
    isListLoading.value = false
    const first = characters.value.find(({ slug }) => !preferred || slug === preferred)
    if (!first || !isOpen()) return
    selected.value = first.slug
    chosen(first.slug)
  }
  onMounted(loadCharacters)

  function pick({ slug }: PickerCharacter) {
    deviceStorage.setText(LAST_CHOSEN, slug)
    chosen(slug)
  }

  return { characters, selected, character, isListLoading, isListMissing, loadCharacters, pick }
}
