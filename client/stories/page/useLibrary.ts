// The lists that the story page loads: the user's stories, presets, own characters and the collection.
import { listedSkillsOf } from '../../../contract/characters/skill.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { storyClient } from '../storyClient.ts'
import type { StoryCore } from './pageState.ts'
import { ownSkillsOf } from './speakers.ts'

export function useLibrary({ state, panels, closeSheets }: StoryCore) {
  const latestList = useLatest()

  async function loadStoryList() {
    // Marks this as the newest load; an older reply arriving later neither fills the list nor ends
    // the loading mark.
    const isLatest = latestList.begin()
    state.isLoadingList = true
    // A failure counts as an empty list, so loading still comes to an end.
    const stories = await storyClient.list().catch(() => [])
    if (!isLatest()) return
    state.stories = stories
    state.isLoadingList = false
  }

  async function loadPresets() {
    state.presets = await storyClient.presets().catch(() => [])
  }

  async function loadOwnSkills() {
    // The listing goes through listedSkillsOf before ownSkillsOf drops the official characters.
    state.ownSkills = ownSkillsOf(listedSkillsOf(await apiClient.listSkills().catch(() => [])))
  }

  /** Rejects when the request fails. */
  async function loadCollection() {
    // A null or undefined answer leaves the collection as it was. A rejection skips the next line
    // too, so hasCollection is set only after a request that succeeded.
    state.collection = (await storyClient.collection()) ?? state.collection
    state.hasCollection = true
    return state.collection
  }

  function openWithCollection(panel: 'chronicle' | 'endingBook') {
    // Opens at once with whatever collection is there; the fresh one replaces it when it arrives,
    // and a failure is only logged.
    panels[panel] = true
    loadCollection().catch((failure: unknown) => console.warn('[story] collection not loaded', failure))
  }

  return {
    loadStoryList,
    loadPresets,
    loadOwnSkills,
    loadCollection,
    openEndingBook: () => openWithCollection('endingBook'),
    openChronicle() {
      if (!state.story) return
      // The sheets close first, because the chronicle is one of them and would be shut again if
      // this came after opening it.
      closeSheets()
      openWithCollection('chronicle')
    },
  }
}
