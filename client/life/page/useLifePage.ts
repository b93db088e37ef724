/*
 * Joins the character choice, the life record and the sections around it into one object, which
 * the page provides to the components below it. Selecting a character loads its record and
 * sections. The end of a generation runs the same selection again, so a finished life appears
 * without the user doing anything.
 */
import { computed, type InjectionKey, onMounted, provide, reactive, ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import type { LifeLetter } from '../../../contract/characters/life.ts'
import { injected } from '../../kit/injected.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { newDashboardView } from '../dashboard/dashboardView.ts'
import { lifeClient } from '../lifeClient.ts'
import { handOverCharacter, useCharacterChoice } from '../picker/useCharacterChoice.ts'
import { useBigEventDecision } from '../useBigEventDecision.ts'
import { followGeneration, isGenerating, onGenerationEnd, wasGenerating } from './generation.ts'
import { useLifeRecord } from './useLifeRecord.ts'
import { useLifeSections } from './useLifeSections.ts'

const GENERATION_CHECK_MS = 1500

function createLifePage() {
  const router = useRouter()
  const choice = useCharacterChoice(selectLifeCharacter)
  const { selected, character } = choice
  const { sections, mail, clear: clearSections, load: loadSections } = useLifeSections()
  const record = useLifeRecord(selected, (id) => id === selected.value && loadSections(id))

  let heldFor = ''
  function selectLifeCharacter(id: string) {
    // Selecting the same character again, as a reload does, keeps what is shown until the replies
    // arrive. Another character's data is cleared at once, so it never stands under the wrong
    // name.
    if (id !== heldFor) {
      record.life.value = undefined
      clearSections()
    }
    heldFor = id
    void record.loadLife()
    loadSections(id)
  }

  // The order decides: a running generation hides a record, and a record that is still held hides
  // a failed load. 'failed' therefore appears only when there is nothing to show.
  const state = computed(() => {
    if (record.isLoading.value) return 'loading'
    if (!selected.value) return choice.isListMissing.value ? 'failed' : 'no-character'
    if (isGenerating(selected.value)) return 'generating'
    if (record.life.value) return 'life'
    return record.hasLoadFailed.value ? 'failed' : 'not-enabled'
  })

  // Polls go on after the selection has changed, so the end of another character's generation is
  // ignored here.
  onGenerationEnd((id) => id === selected.value && selectLifeCharacter(id))
  // A generation that was still running when the app was last closed
  const isCheckDue = ref(false)
  const checkTimer = useTimeout()
  onMounted(() =>
    checkTimer.start(GENERATION_CHECK_MS, () => {
      isCheckDue.value = true
    }),
  )
  // Both are watched because either may come last: the timer, or the selection. followGeneration
  // returns at once for an id that is already polled, so a repeat does no harm.
  watch([isCheckDue, selected], ([isDue, id]) => {
    if (isDue && id && wasGenerating(id)) void followGeneration(id)
  })

  function dismissBigEvent() {
    sections.value.bigEvent = null
  }
  const decision = useBigEventDecision(
    () => selected.value,
    () => {
      dismissBigEvent()
      void record.loadLife()
    },
  )

  function openLettersPage() {
    handOverCharacter(selected.value, character.value?.name)
    void router.push('/diary-letters?tab=letters')
  }

  return {
    ...choice,
    ...record,
    state,
    // Without a selected character there is no life to reload, so the character list is fetched
    // instead.
    reload: () => (selected.value ? selectLifeCharacter(selected.value) : void choice.loadCharacters()),
    sections,
    letters: mail.letters,
    unread: mail.unread,
    view: reactive(newDashboardView()),
    isDeciding: decision.isDeciding,
    chooseBigEvent: decision.choose,
    cancelBigEvent: () => decision.cancel(sections.value.bigEvent?.title ?? ''),
    dismissBigEvent,
    openLettersPage,
    // The letter is marked as read before the page is left for the letters page.
    openLetter(letter: LifeLetter) {
      mail.markRead(selected.value, letter)
      openLettersPage()
    },
    exportLife: () => void window.open(lifeClient.exportAddress(selected.value), '_blank'),
  }
}

type LifePage = ReturnType<typeof createLifePage>
/**
 * The key isn't exported, so other modules reach the page through useLifePage.
 */
const key: InjectionKey<LifePage> = Symbol('life page')

export function provideLifePage(): LifePage {
  const page = createLifePage()
  provide(key, page)
  return page
}

export const useLifePage = () => injected(key)
