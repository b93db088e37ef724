/*
 * Assembles the state and actions of the story page into one object and shares it with the
 * components below. A single core is created first and handed to the composables, so they work on
 * the same state and panels; the order of the calls matters, because later ones take functions of
 * earlier ones, as the wizard and the fanfic form take `ways`. Once mounted, the page loads its
 * lists and opens the story named in the address. Back presses arrive through closeOneLayer, which
 * undoes one layer at a time.
 */
import { type InjectionKey, nextTick, onMounted, provide, reactive, watch } from 'vue'
import { useRoute } from 'vue-router'
import { injected } from '../../kit/injected.ts'
import { mayDiscard, useUnsaved } from '../../kit/unsaved.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { useStoryAmbient } from '../ambient/useStoryAmbient.ts'
import { useEndings } from '../endings/useEndings.ts'
import { useStoryTools } from '../reading/useStoryTools.ts'
import { useRoom } from '../rooms/useRoom.ts'
import { useTurnControls } from '../turns/useTurnControls.ts'
import { useTurnStream } from '../turns/useTurnStream.ts'
import { useAvatarPicker } from '../worlds/useAvatarPicker.ts'
import { useCastEditor } from '../worlds/useCastEditor.ts'
import { useFanfic } from '../worlds/useFanfic.ts'
import { useWorldWizard } from '../worlds/useWorldWizard.ts'
import { useStoryCore } from './pageState.ts'
import { useLibrary } from './useLibrary.ts'
import { useOpenStory } from './useOpenStory.ts'
import { useShellHooks } from './useShellHooks.ts'

/** The panels that the back key closes, in its order: some before the card of a chapter's end, the others after it. */
const beforeCard = ['longWorld', 'shareImage', 'avatarPicker', 'finale'] as const
const afterCard = [
  'endingBook',
  'castEditor',
  'rewrite',
  'chronicle',
  'shop',
  'checkpoints',
  'functions',
  'state',
  'essentials',
] as const

function createStoryPage() {
  const route = useRoute()
  const core = useStoryCore()
  const { state, panels, joined } = core
  const library = useLibrary(core)
  const ambient = useStoryAmbient(state)
  const stream = useTurnStream(core)
  const ways = useOpenStory(core, stream, ambient, library.loadStoryList)
  const controls = useTurnControls(core, stream, library.loadStoryList)
  const wizard = useWorldWizard(core, ways, library.loadCollection)
  const fanfic = useFanfic(core, ways)

  // Asks just the form on view, so text typed in the other form doesn't hold the user back.
  const holdsText = () =>
    (state.view === 'create' && wizard.holdsTyped()) || (state.view === 'fanfic' && fanfic.holdsTyped())
  useUnsaved(holdsText)

  // Goes one view up. The result tells whether the press was used up: in the list there is nothing
  // to leave, so it is false there, and in a story it is whatever leaveStory returns.
  function leaveView(): boolean {
    if (state.view === 'create') wizard.wizardBack()
    else if (state.view === 'modes') ways.backToList()
    else return state.view !== 'list' && ways.leaveStory()
    return true
  }

  function closeOneLayer(): boolean {
    // With a chapter-end card up, the panels of afterCard are left out of the search. If the shop
    // is open at the same time, the first press therefore closes the card and the second one the
    // shop. While a turn is being written nothing closes, but the press still counts as handled.
    // The question about discarding text is asked asynchronously, so true is returned before the
    // answer is known.
    const panel = (state.chapterEnd ? beforeCard : [...beforeCard, ...afterCard]).find((name) => panels[name])
    if (state.isBusy) showToast('这一轮还在写，稍等一下')
    else if (panel) panels[panel] = false
    else if (state.chapterEnd) state.chapterEnd = undefined
    else if (holdsText() && state.wizardStep === 1) void mayDiscard().then((isSure) => isSure && leaveView())
    else return leaveView()
    return true
  }
  useShellHooks(core, closeOneLayer)

  function openFromQuery() {
    // A query value can also be null or an array when the key is bare or repeated, so anything but
    // a non-empty string is ignored.
    const { open } = route.query
    if (route.path === '/story' && typeof open === 'string' && open) void ways.loadStory(open)
  }
  // The watcher doesn't run for the value present at the start; the mounted hook makes that first
  // call.
  watch(() => route.query.open, openFromQuery)

  onMounted(async () => {
    // Not awaited, so a slow list doesn't delay the opening of a story.
    void Promise.all([library.loadStoryList(), library.loadOwnSkills(), library.loadPresets()])
    await nextTick()
    openFromQuery()
    if (route.query.mode === 'fanfic') joined.openFanficForm?.()
  })

  return {
    ...core,
    ...library,
    ...ambient,
    ...stream,
    ...ways,
    ...controls,
    ...useStoryTools(core),
    room: useRoom(core, ways, stream, controls.attachAs),
    wizard,
    fanfic,
    castEditor: useCastEditor(core),
    avatarPicker: useAvatarPicker(core),
    endings: useEndings(core, library.loadCollection),
    closeOneLayer,
    /** The positions in the transcript whose inner voice is shown. */
    openInnerVoices: reactive(new Set<number>()),
    // The other sheets are closed first, so that closing them can't undo the opening.
    openStateSheet() {
      core.closeSheets()
      panels.state = true
    },
  }
}

type StoryPage = ReturnType<typeof createStoryPage>
const key: InjectionKey<StoryPage> = Symbol('story page')

/**
 * Must run during a component's setup, since the hooks and `provide` bind to the current instance.
 * That component uses the returned page; its descendants call useStoryPage.
 */
export function provideStoryPage() {
  const page = createStoryPage()
  provide(key, page)
  return page
}

export const useStoryPage = () => injected(key)
