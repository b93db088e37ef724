// Every way into a story and out of it.
import { useRoute, useRouter } from 'vue-router'
import type { StoryRecord } from '../../../contract/play/story.ts'
import { pick } from '../../kit/chance.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { refusalText } from '../../shell/requests/replies.ts'
import type { useStoryAmbient } from '../ambient/useStoryAmbient.ts'
import { storyClient } from '../storyClient.ts'
import type { TurnStream } from '../turns/useTurnStream.ts'
import { closedPanels, type StoryCore, type StoryView } from './pageState.ts'

/** A transcript this short is read from its beginning. */
const SHORT_STORY = 8

export function useOpenStory(
  core: StoryCore,
  stream: TurnStream,
  ambient: ReturnType<typeof useStoryAmbient>,
  loadStoryList: () => Promise<void>,
) {
  const { state, panels, joined } = core
  const route = useRoute()
  const router = useRouter()
  const latest = useLatest()

  /** Shows a view with no story open. A running turn or load ends here, and all panels close. */
  function showView(view: StoryView) {
    // Makes a load or creation still on its way outdated, so its reply can't open a story over
    // this view.
    latest.cancel()
    stream.leaveStory()
    ambient.silenceAmbient()
    Object.assign(panels, closedPanels())
    Object.assign(state, {
      view,
      story: undefined,
      isLoadingStory: false,
      chapterEnd: undefined,
      checkpoints: [],
      possessed: '',
    })
    joined.storyChanged?.()
  }

  /** Puts a loaded or new story in place, with its stored switches. */
  function showStory(story: StoryRecord) {
    // Has to come first: it clears the story and the possessed character and closes the panels,
    // which the lines below then fill for the new story.
    showView('story')
    state.story = story
    state.possessed = story.god?.attach ?? ''
    stream.resumeTurn(story)
    // Switches are stored per story id. Any stored text counts as dismissed here, while the
    // typewriter is on by default and only '1' keeps it on.
    state.isFrontDismissed = Boolean(deviceStorage.text(`st_front_${story.id}`))
    stream.isTypewriterOn.value = (deviceStorage.text(`st_typer_${story.id}`) ?? '1') === '1'
    if (!story.god) ambient.readAmbientSwitch()
    if (story.state?.finished) {
      // Set after showView, which would have closed it. The keeping is silent because the reader
      // only opened the book.
      panels.finale = true
      joined.keepFinalMemento?.({ isSilent: true })
    }
  }

  async function loadStory(id: string) {
    showView('story')
    state.isLoadingStory = true
    // Begun after showView, whose cancel would otherwise end this very load.
    const isLatest = latest.begin()
    const story = await storyClient.read(id).catch(() => undefined)
    // Someone who moved on meanwhile has a newer view, and even the loading mark is no longer this
    // load's to change.
    if (!isLatest()) return
    state.isLoadingStory = false
    // A failed read leaves the story view open without a story.
    if (!story) return
    showStory(story)
    // A story with its front still showing starts at the top whatever its length, and so does one
    // of up to 8 turns; longer ones open at the latest turn.
    const hasFront = !story.god && !state.isFrontDismissed
    if (hasFront || story.turns.length <= SHORT_STORY) void core.scrollToTop()
    else core.scrollToEnd()
  }

  /** Runs a request that makes a story, one at a time, and opens that story. */
  async function startStory(request: () => ReturnType<typeof storyClient.create>, failedText: string) {
    if (state.isCreating) return
    state.isCreating = true
    // Showing another view or loading another story meanwhile outdates this, and the new story is
    // then not opened.
    const isLatest = latest.begin()
    try {
      const { story, warning } = await request()
      if (warning) showToast(warning, 'error')
      // Asked before showStory, which cancels the running mark itself.
      if (story && isLatest()) {
        showStory(story)
        if (story.god) void core.scrollToTop()
        else core.scrollToEnd()
      }
      // Runs even if the story wasn't opened, so that a newly made one appears in the list.
      void loadStoryList()
    } catch (failure) {
      showToast(refusalText(failure, failedText), 'error')
    } finally {
      state.isCreating = false
    }
  }

  async function startPreset(preset_id: string) {
    // Checked here as well as in startStory, so a second tap doesn't show the toast again.
    if (state.isCreating) return
    showToast('正在铺开这个故事…')
    await startStory(() => storyClient.create({ preset_id, opening: '' }), '开局失败，再点一次试试')
  }

  function randomStart() {
    // Nothing can be picked while the presets are empty, hence the toast.
    const preset = pick(state.presets)
    if (preset) void startPreset(preset.id)
    else showToast('剧本还没加载好', 'error')
  }

  function startEnsemble() {
    if (state.isCreating) return
    // The ensemble is the preset with id 'block', so it can't start until the loaded presets
    // include it.
    if (!state.presets.some(({ id }) => id === 'block')) return showToast('群像剧本还没加载好', 'error')
    showToast('正在铺开六户人家…')
    void startPreset('block')
  }

  function backToList() {
    showView('list')
    void loadStoryList()
  }

  function leaveStory() {
    // Goes back to the study only from an open story that was reached from there; otherwise the
    // page's own list is shown.
    if (!state.story || route.query.from !== 'study') backToList()
    else if ((history.state as { back?: unknown } | null)?.back === '/my-study') router.back()
    else void router.replace('/my-study')
    // Leaving is always handled, whichever way was taken.
    return true
  }

  return {
    showView,
    showStory,
    loadStory,
    startStory,
    startPreset,
    randomStart,
    startEnsemble,
    backToList,
    leaveStory,
    openModes: () => showView('modes'),
  }
}
export type StoryWays = ReturnType<typeof useOpenStory>
