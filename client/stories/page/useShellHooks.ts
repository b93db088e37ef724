// Connects the story page to the shell: night look, top bar, current view and back key.
import { computed, onMounted, onScopeDispose, watch } from 'vue'
import { setStoryTop } from '../../shell/frame/storyTop.ts'
import { useNightLock } from '../useNightLock.ts'
import { useTopBarHeight } from '../useTopBarHeight.ts'
import type { StoryCore } from './pageState.ts'

const KEPT_BACK_RECORDS = 20

function noteBack(tag: string, fields: object) {
  window.__backLog ??= []
  const log = window.__backLog
  log.push({ tag, t: Date.now(), ...fields })
  log.splice(0, log.length - KEPT_BACK_RECORDS)
}

export function useShellHooks({ state, panels }: StoryCore, closeOneLayer: () => boolean) {
  useNightLock('storypage')
  useTopBarHeight('--st-topbar-h')

  function backHook() {
    const handled = closeOneLayer()
    noteBack('story-close', { view: state.view, handled })
    return handled
  }

  /** What would cover the menu closes first: the page has buttons for the finale, and the card is read by then. */
  function openMenu() {
    state.chapterEnd = undefined
    panels.finale = false
    panels.functions = true
  }

  onMounted(() => {
    window.__storyCloseOne = backHook
  })

  watch(
    () => state.view,
    (view) => {
      window.__storyView = view
      window.__storyAtList = view === 'list'
      noteBack('story-view', { view })
    },
    { immediate: true },
  )

  const barLabel = computed(() => {
    const { view, story } = state
    if (view !== 'story' || !story) return ''
    return `${story.title || '故事'} · ${story.state?.finished ? '全书完' : `第 ${story.progress?.chapter || 1} 章`}`
  })
  watch(
    barLabel,
    (label) => {
      setStoryTop(label ? { label, menu: true } : null)
      if (label) window.__storyOpenMenu = openMenu
    },
    { immediate: true },
  )

  onScopeDispose(() => {
    if (window.__storyCloseOne === backHook) window.__storyCloseOne = null
    window.__storyView = ''
    window.__storyAtList = null
    setStoryTop(null)
  })
}
