// The one state that all views of the story page share.
import { reactive, shallowReactive } from 'vue'
import type {
  CheckResult,
  StoryCheckpoint,
  StoryPreset,
  StoryRecord,
  StoryStreamEvent,
  StorySummary,
  StoryTurnRequest,
} from '../../../contract/play/story.ts'
import { useMessageWindow } from '../../conversation/chatkit/window/useMessageWindow.ts'
import { collectionOf } from '../records.ts'
import type { ChapterEndCard } from '../turns/foldEvent.ts'
import type { OwnSkill } from './speakers.ts'

export type StoryView = 'list' | 'modes' | 'create' | 'fanfic' | 'godrooms' | 'story'

/** Records in it are replaced, never changed in place. */
const newState = () =>
  shallowReactive({
    view: 'list' as StoryView,
    story: undefined as StoryRecord | undefined,
    isLoadingStory: false,
    isFrontDismissed: false,
    /** A start or a creation is on its way. */
    isCreating: false,
    wizardStep: 1 as 1 | 2,

    stories: [] as StorySummary[],
    isLoadingList: true,
    presets: [] as StoryPreset[],
    ownSkills: [] as OwnSkill[],
    collection: collectionOf({}),
    hasCollection: false,

    input: '',
    isDirector: false,
    /** A turn is on its way, or still being revealed. */
    isBusy: false,
    /** Nothing of the turn has been shown yet. */
    isWaiting: false,
    waitedSeconds: 0,
    costNote: '',
    check: undefined as CheckResult | undefined,
    isCheckRolling: false,
    chapterEnd: undefined as ChapterEndCard | undefined,
    checkpoints: [] as StoryCheckpoint[],
    /** In a room: the character whose body the player is in. */
    possessed: '',
  })
export type StoryPageState = ReturnType<typeof newState>

export const closedPanels = () => ({
  longWorld: false,
  shareImage: false,
  endingBook: false,
  chronicle: false,
  shop: false,
  checkpoints: false,
  functions: false,
  state: false,
  essentials: false,
  rewrite: false,
  castEditor: false,
  avatarPicker: false,
  finale: false,
  truth: false,
  direction: false,
})

/** The actions that rooms, world creation and endings add to the page. */
interface Joined {
  openRooms(): void
  openWorldWizard(): void
  openFanficForm(): void
  replayWorld(): void
  openCastEditor(): void
  drawShareCard(): void
  keepFinalMemento(options: { isSilent: boolean }): void
  /** Lines that wait for a room's next turn. */
  waitingLines(): string[]
  /** Another story has been put in place, or none. */
  storyChanged(): void
  turnSent(request: StoryTurnRequest): void
  /** A turn whose answer was lost has been written after all. */
  turnFound(): void
  /** Called once the event has been folded into the story. */
  eventTaken(event: StoryStreamEvent): void
  focusInput(): void
}

export function useStoryCore() {
  const state = newState()
  const panels = reactive(closedPanels())
  const transcript = useMessageWindow(() => state.story?.turns ?? [])
  const joined: Partial<Joined> = {}

  return {
    state,
    panels,
    transcript,
    joined,
    /** Changes the open story. With `id`, a late reply for another story changes nothing. */
    patchStory: (change: Partial<StoryRecord>, id = state.story?.id) => {
      if (state.story && state.story.id === id) state.story = { ...state.story, ...change }
    },
    scrollToEnd: () => transcript.scrollToLatest(true),
    scrollToTop: async () => {
      await transcript.scrollToIndex(0)
      if (transcript.scroller.value) transcript.scroller.value.scrollTop = 0
    },
    closeSheets: () => {
      Object.assign(panels, {
        state: false,
        chronicle: false,
        shop: false,
        checkpoints: false,
        rewrite: false,
      })
    },
  }
}
export type StoryCore = ReturnType<typeof useStoryCore>
