// The world wizard: a description is read, people are proposed, and the story is created.
import { reactive, ref } from 'vue'
import type { CastProposal, StoryCollection } from '../../../contract/play/story.ts'
import { isLongText } from '../../kit/unsaved.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { refusalText } from '../../shell/requests/replies.ts'
import type { StoryCore } from '../page/pageState.ts'
import type { StoryWays } from '../page/useOpenStory.ts'
import { storyClient } from '../storyClient.ts'
import { randomCastName } from './castNaming.ts'
import {
  emptyWorldForm,
  formOfStory,
  guessTitle,
  proposalOfStory,
  renameEverywhere,
  SHORTEST_DESCRIPTION,
  type WorldForm,
  worldBody,
  worldPayload,
} from './worldForm.ts'

const idle = () => ({ isTitleTouched: false, isParsing: false, isCasting: false, parseError: '' })

export function useWorldWizard(
  { state, joined }: StoryCore,
  { showView, startStory }: StoryWays,
  loadCollection: () => Promise<StoryCollection>,
) {
  const form = reactive(emptyWorldForm())
  const status = reactive(idle())
  const proposal = ref<CastProposal>()
  /** The members whose secret is shown, by position. */
  const spoilers = reactive(new Set<number>())
  /** The description that the form opened with. */
  let given = ''
  /** The name by which the texts know each member. */
  let previousNames: string[] = []
  // A reply that was asked for an earlier world must not land in the next one
  const world = useLatest()
  // Each request copies this check before it waits. `openWith` replaces it, and the copies taken
  // earlier then answer false.
  let isThisWorld = world.begin()

  function takeProposal(proposed?: CastProposal) {
    proposal.value = proposed
    // Kept in the order of the cast, since names are matched by position. Without a proposal the
    // list is empty, and `commitCastNames` has nothing to do.
    previousNames = proposed?.cast.map(({ name }) => name.trim()) ?? []
    // The positions would otherwise uncover the secrets of other people.
    spoilers.clear()
  }

  function openWith(values: WorldForm, proposed?: CastProposal) {
    isThisWorld = world.begin()
    Object.assign(form, values)
    given = values.desc
    // Requests for the earlier world no longer clear their own flags, so they are reset here;
    // otherwise the new world could stay stuck as being read or cast.
    Object.assign(status, idle())
    takeProposal(proposed)
    state.wizardStep = 1
    showView('create')
  }

  async function carryNewestMemento() {
    const isWanted = isThisWorld
    const collection = await loadCollection().catch(() => undefined) // A world can do without one
    const newest = collection?.mementos[0]
    if (!newest || !isWanted()) return
    const { name, story: from, era, place, excerpt } = newest
    form.memento = { name, from, era, place, excerpt }
  }

  joined.openWorldWizard = () => {
    openWith(emptyWorldForm())
    // Called after `openWith`, so that it holds the check of the new world. The form is already
    // usable, and the memento joins it when it arrives.
    void carryNewestMemento()
  }

  joined.replayWorld = () => {
    if (!state.story) return
    openWith(formOfStory(state.story), proposalOfStory(state.story))
    showToast('世界还是你写的那个，改一改或直接开')
  }

  const canParse = () => form.desc.trim().length >= SHORTEST_DESCRIPTION && !status.isParsing

  async function parseWorldText() {
    if (!canParse()) return
    const text = form.desc.trim()
    const isWanted = isThisWorld
    status.isParsing = true
    status.parseError = ''
    try {
      const reading = await storyClient.parse(text, guessTitle(text))
      if (!isWanted()) return
      // The text and premise come after the tags and win over fields of the same name. If the
      // service returns no polished text, the description itself is used, since an empty one would
      // bar step two.
      Object.assign(form, reading.tags, {
        polished: (reading.polished || text).trim(),
        premise: reading.hook,
      })
      // A title the user has touched stays; otherwise an empty title in the reply keeps the
      // current one.
      if (!status.isTitleTouched) form.title = reading.title || form.title
      // Runs even when the reading brought no people: the former ones are dropped, and step two
      // asks for new ones.
      takeProposal(reading.proposal)
      showToast('读完了：故事已经理顺，世界标签也定死了；不满意就再读一遍', 'success')
    } catch (failure) {
      if (isWanted()) status.parseError = refusalText(failure, '没读懂，检查网络再试一次')
    } finally {
      // After a switch the flag belongs to the next world, which may be in the middle of its own
      // reading.
      if (isWanted()) status.isParsing = false
    }
  }

  function editDraft() {
    // Without the polished text, step two stays closed until the draft has been read again.
    form.polished = status.parseError = ''
    state.wizardStep = 1
  }

  async function proposeCast() {
    if (status.isCasting) return
    const isWanted = isThisWorld
    status.isCasting = true
    try {
      const proposed = await storyClient.proposeCast(worldPayload(form))
      if (isWanted()) takeProposal(proposed)
    } catch (failure) {
      if (isWanted()) showToast(refusalText(failure, '没备出人，再试一次'), 'error')
    } finally {
      if (isWanted()) status.isCasting = false
    }
  }

  function wizardStep(step: 1 | 2) {
    if (step === 2 && !form.polished) return showToast('先把故事写下来，让 AI 读一遍', 'error')
    state.wizardStep = step
    // People already proposed are kept, so going back a step and forward again doesn't lose edited
    // names.
    if (step === 2 && !proposal.value) void proposeCast()
  }

  /** A name that was left blank falls back to the previous one. */
  function commitCastName(index: number) {
    const member = proposal.value?.cast[index]
    if (!proposal.value || !member) return
    const previous = previousNames[index] ?? ''
    member.name = member.name.trim() || previous
    // Changing "陆迟" to "江晚" renames him in the form and the proposal as well. The stored name is
    // updated only afterwards, because the old one is needed to find him in the texts; from then
    // on "江晚" is the name to look for.
    renameEverywhere(form, proposal.value, previous, member.name)
    previousNames[index] = member.name
  }

  function shuffleCastName(index: number) {
    const member = proposal.value?.cast[index]
    if (!proposal.value || !member) return
    member.name = randomCastName(member.name, [...proposal.value.cast, proposal.value.player])
    // Committed like a typed name, so that the texts follow the draw.
    commitCastName(index)
  }

  function shufflePlayerName() {
    if (!proposal.value) return
    const { player, cast } = proposal.value
    player.name = randomCastName(player.name, cast)
  }

  async function createWorld() {
    if (!proposal.value) return showToast('先让 AI 给这一卷备人', 'error')
    if (!form.polished) return showToast('先把故事让 AI 读一遍', 'error')
    const body = worldBody(form, proposal.value)
    await startStory(() => storyClient.create(body), '创建失败，检查网络再试')
  }

  function commitCastNames() {
    // Covers a name that is still being edited when the user moves on.
    for (const index of previousNames.keys()) commitCastName(index)
  }

  function wizardBack() {
    if (state.wizardStep === 2) state.wizardStep = 1
    else showView('modes')
  }

  function wizardNext() {
    // Has to come first: the requests below are built from the form and the proposal, which must
    // agree on the names.
    commitCastNames()
    // In step two without a proposal, as after a failed request, the same button asks for people
    // again.
    if (state.wizardStep === 1) wizardStep(2)
    else void (proposal.value ? createWorld() : proposeCast())
  }

  return {
    form,
    status,
    proposal,
    spoilers,
    holdsTyped: () => form.desc !== given && isLongText(form.desc),
    canParse,
    parseWorldText,
    editDraft,
    proposeCast,
    wizardStep,
    wizardNext,
    wizardBack,
    commitCastName,
    shuffleCastName,
    shufflePlayerName,
    // `delete` answers true if the position was there, so `add` runs only for a secret that was
    // hidden.
    toggleSpoiler: (index: number) => spoilers.delete(index) || spoilers.add(index),
  }
}
