import { computed, onScopeDispose, type Ref, reactive, ref, shallowRef, watch } from 'vue'
import type { GroupSafetyNotice } from '../../../contract/chat/groupChat.ts'
import { useSafety } from '../../conversation/chatkit/safety/useSafety.ts'
import { useMessageWindow } from '../../conversation/chatkit/window/useMessageWindow.ts'
import { backgroundForms, chatBackgroundCss } from '../../home/backgrounds/chatBackground.ts'
import { readGroupBackgrounds } from '../../home/backgrounds/groupBackgrounds.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { readSettings } from '../../shell/settings.ts'
import { noSplitSwitch } from '../../shell/settingsSwitch.ts'
import type { GroupChat, GroupMessage, Quote } from './groupRecord.ts'
import { findGroup, loadGroups, rememberLastGroup, saveGroups } from './groupStore.ts'

/** The sheet or panel that lies over the tab. */
export type GroupPanel = 'settings' | 'background' | 'members' | 'memories' | 'invite'

function useBackgrounds() {
  const backgrounds = shallowRef(readGroupBackgrounds())
  function reloadGroupBackgrounds() {
    backgrounds.value = readGroupBackgrounds()
  }
  window.__zqBgChanged = reloadGroupBackgrounds
  onScopeDispose(() => {
    if (window.__zqBgChanged === reloadGroupBackgrounds) delete window.__zqBgChanged
  })
  const backgroundOf = (id = '') =>
    chatBackgroundCss(backgrounds.value.per[id] || backgrounds.value.global, backgroundForms.groupChat)
  return { reloadGroupBackgrounds, backgroundOf }
}

/** The no-split switches by group id: a reply is split by its own group's setting, even when another group is open. */
function useNoSplit() {
  const switches = new Map<string, { isOn: Ref<boolean | undefined>; toggle: () => Promise<boolean> }>()

  function switchOf(id: string) {
    const known = switches.get(id)
    if (known) return known
    const isOn = ref<boolean>()
    const made = { isOn, toggle: noSplitSwitch(isOn, 'chat_nosplit_groups', () => id) }
    switches.set(id, made)
    return made
  }

  async function loadGroupNoSplit(id: string) {
    const settings = await readSettings().catch(() => undefined)
    // Once it is known, only the user's taps change it: a slow read would undo them
    if (settings) switchOf(id).isOn.value ??= Boolean(settings.chat_nosplit_groups?.[id])
  }

  return {
    /** Undefined until the settings have been read. */
    groupNoSplit: (id = '') => switchOf(id).isOn.value,
    loadGroupNoSplit,
    toggleGroupNoSplit: (id: string) => switchOf(id).toggle(),
  }
}

/** What the group tab holds for as long as the agents page is open. */
export function createGroupState() {
  const currentId = ref<string>()
  const currentGroup = computed(() => findGroup(currentId.value))
  const isListShown = ref(false)
  const panel = ref<GroupPanel>()
  const quote = shallowRef<Quote>()
  const mention = ref<string>()
  const isStripShown = ref(false)
  const view = useMessageWindow(() => currentGroup.value?.messages ?? [])
  const scrollToNewestMessage = () => view.scrollToLatest(true)
  const noSplit = useNoSplit()
  const safety = useSafety()
  const safetyHotlines = shallowRef<string[]>([])
  const runs = reactive(new Set<symbol>())
  const replyListeners = new Set<(finished: GroupMessage[]) => void>()

  watch(
    currentId,
    () => {
      quote.value = undefined
      mention.value = undefined
    },
    { flush: 'sync' },
  )

  /** The talk settings are read from the group's record; only the no-split switch is kept by the service. */
  function restoreGroupSettings(group: GroupChat | undefined) {
    isStripShown.value = true
    if (group) void noSplit.loadGroupNoSplit(group.id)
  }
  watch(
    [currentGroup, () => currentGroup.value?.messages.length ?? 0],
    ([group, count], [before, countBefore]) => {
      if (group !== before) restoreGroupSettings(group)
      else if (count > countBefore) isStripShown.value = false
    },
  )

  function openGroup(id: string) {
    currentId.value = id
    runs.clear()
    panel.value = undefined
    rememberLastGroup(id)
    isListShown.value = false
    scrollToNewestMessage()
  }

  /** Marks the start of a reply stream or an autonomous request. Each run releases only its own hold on `replyBusy`. */
  function beginRun(group: GroupChat) {
    const run = Symbol('run')
    const release = () => void runs.delete(run)
    runs.add(run)
    group._showDisclaimer = false
    function end() {
      release()
      const stored = loadGroups().find(({ id }) => id === group.id)
      if (!stored) return
      stored._showDisclaimer = true
      saveGroups()
    }
    return { release, end }
  }

  /** Members have written into a group, or a piece of a reply has come. */
  function showRows(groupId: string, finished: GroupMessage[]) {
    if (groupId !== currentId.value) return
    scrollToNewestMessage()
    for (const listener of replyListeners) listener(finished)
  }

  function showSafetyOverlay({ hotlines = [], ...notice }: GroupSafetyNotice) {
    safetyHotlines.value = hotlines.map((line) =>
      typeof line === 'string' ? line : `${line.name} ${line.tel}`,
    )
    safety.showSafety(notice)
  }

  return {
    currentId,
    currentGroup,
    isListShown,
    isStripShown,
    showDisclaimer: computed(() => Boolean(currentGroup.value?._showDisclaimer)),
    panel,
    /** The group whose name is being written; without `id` a new one. */
    nameSheet: ref<{ id?: string; name: string }>(),
    openGroup,
    view,
    scrollToNewestMessage,
    bubbleStyle: deviceStorage.text('bubbleStyle') ?? '',
    ...useBackgrounds(),
    ...noSplit,

    draft: ref(''),
    quote,
    mention,
    pendingImages: shallowRef<string[]>([]),
    isVoiceMode: ref(false),
    /** The input row, while it is drawn. */
    input: shallowRef<{ focus: () => void; keepWriting: () => void } | null>(null),
    /** Who got the last transfer; also stands in for the receiver of a card that names none. */
    transferTarget: ref(''),

    replyBusy: computed(() => runs.size > 0),
    beginRun,
    showRows,
    /** Called with each finished reply of the open group, never with loaded messages. */
    replyListeners,
    safety,
    safetyHotlines,
    showSafetyOverlay,
  }
}

export type GroupState = ReturnType<typeof createGroupState>
