// Mementos, the reader's vote and the share card.
import { reactive, ref, watch } from 'vue'
import type { ChronicleEntry, Memento, StoryCollection } from '../../../contract/play/story.ts'
import { firstCharacters } from '../../kit/firstCharacter.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { Refusal, refusalText } from '../../shell/requests/replies.ts'
import type { StoryCore } from '../page/pageState.ts'
import { storyClient } from '../storyClient.ts'
import { finalMemento, isShelved, LONGEST_NAME, mementoFrom } from './mementos.ts'
import { shareCardOf } from './shareCard.ts'

/**
 * How long a first tap on a memento waits for the second.
 */
const ARMED_MS = 2600
const SHELVING_FAILED = '上架没成功，再试一次'

export function useEndings(
  { state, panels, joined, patchStory }: StoryCore,
  loadCollection: () => Promise<StoryCollection>,
) {
  /** The chronicle entry that is being named, and the name so far. */
  const naming = reactive({ index: undefined as number | undefined, name: '' })
  /** The memento that the next tap removes. */
  const armedIndex = ref<number>()
  const sharePicture = ref('')
  const disarm = useTimeout()
  const latestVote = useLatest()
  // True while a final memento is being checked and sent, so that a second call meanwhile does
  // nothing.
  let isKeeping = false

  // The index points into one story's chronicle, so it means nothing once another story is open.
  watch(
    () => state.story?.id,
    () => (naming.index = undefined),
  )

  // Puts a new collection object in place and keeps its other fields, since the page state is
  // replaced rather than changed in place.
  function takeMementos(mementos: Memento[]) {
    state.collection = { ...state.collection, mementos }
  }

  /** Resolves with whether a memento was added. */
  async function keepFinalMemento({ isSilent }: { isSilent: boolean }) {
    const { story } = state
    const entry = story?.chronicle.at(-1)
    // The guard is read and set with no await between, so two calls can't both pass it.
    if (isKeeping || !story?.state?.finished || !entry) return false
    isKeeping = true
    try {
      // The shelf is loaded afresh for this check, and a failed load lands in the catch below, so
      // nothing is added without knowing what is there.
      if (isShelved((await loadCollection()).mementos, story, entry)) return false
      const memento = finalMemento(story, entry)
      // unless_removed is true for the silent call made when a finished story opens, and false
      // when the reader is to be told.
      takeMementos(await storyClient.addMemento({ ...memento, unless_removed: isSilent }))
      if (!isSilent) showToast(`这一卷留下了纪念品：《${memento.name}》`, 'success')
      return true
    } catch (failure) {
      console.warn('[story] final memento not kept', failure)
      // Silent keeping shows no toast at all; otherwise a failure that isn't a Refusal goes to the
      // console alone.
      if (failure instanceof Refusal && !isSilent) showToast(refusalText(failure, SHELVING_FAILED), 'error')
      return false
    } finally {
      isKeeping = false
    }
  }
  // Joined to the page so that opening a finished story can call it; the promise is dropped
  // because failures are handled inside.
  joined.keepFinalMemento = (options) => void keepFinalMemento(options)

  function nameMemento(index: number, { title }: ChronicleEntry) {
    // The chapter title, cut to the longest name, is the first suggestion.
    Object.assign(naming, { index, name: firstCharacters(title, LONGEST_NAME) })
  }

  async function shelveMemento(entry: ChronicleEntry) {
    const name = naming.name.trim()
    if (!name) return showToast('给这件纪念品起个名字', 'error')
    if (!state.story) return
    try {
      takeMementos(await storyClient.addMemento(mementoFrom(state.story, entry, name)))
      // Naming closes only after success, so a failed request leaves the typed name for another
      // try.
      naming.index = undefined
      showToast(`已上架：《${name}》`)
    } catch (failure) {
      showToast(refusalText(failure, SHELVING_FAILED), 'error')
    }
  }

  async function unshelveMemento(index: number, { story, ch }: Memento) {
    // The first tap on a chip only arms it. Tapping a different chip moves the arming there, so a
    // removal takes two taps on the same one.
    if (armedIndex.value !== index) {
      armedIndex.value = index
      return disarm.start(ARMED_MS, () => (armedIndex.value = undefined))
    }
    // Disarmed before the request, so a further tap while it runs arms again instead of sending a
    // second removal.
    disarm.stop()
    armedIndex.value = undefined
    try {
      takeMementos(await storyClient.removeMemento(story, ch))
      showToast('已下架')
    } catch (failure) {
      // Without an answer the chip just stays
      if (failure instanceof Refusal) showToast(refusalText(failure, '下架没成功，再试一次'), 'error')
    }
  }

  async function voteBook(vote: 'up' | 'down') {
    if (!state.story) return
    // The id and the earlier vote are kept now, because another story may be open by the time the
    // reply comes.
    const { id, feedback: before } = state.story
    const isLatest = latestVote.begin()
    patchStory({ feedback: vote })
    try {
      await storyClient.feedback(id, vote)
      showToast(vote === 'up' ? '记下了：这一卷读得好' : '记下了：下一卷往更好写')
    } catch (failure) {
      // Takes the vote back only if no newer vote was begun, and the id keeps a late failure from
      // touching another story.
      if (isLatest()) patchStory({ feedback: before }, id)
      showToast(refusalText(failure, '没记上，再试一次'), 'error')
    }
  }

  joined.drawShareCard = () => {
    if (!state.story) return
    try {
      sharePicture.value = shareCardOf(state.story)
      // The panel opens after the drawing succeeded, so a throw leaves it as it was.
      panels.shareImage = true
    } catch (failure) {
      console.warn('[story] share card not drawn', failure)
      showToast('生成分享图失败')
    }
  }

  return { naming, armedIndex, sharePicture, nameMemento, shelveMemento, unshelveMemento, voteBook }
}
