/*
 * Creates the state of the voice studio once and shares it with the components below the one that
 * opens it. A single shelf and a single catalogue come first, since publishing, designing and
 * choosing a target all work on these same two objects. provideStudio has to run in an ancestor's
 * setup before a descendant calls useStudio, because both meet at one injection key.
 */
import { type InjectionKey, provide, reactive, ref } from 'vue'
import { injected } from '../../kit/injected.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { ttsCacheGet } from '../../shell/stores/speechCache.ts'
import { useCatalogue } from './browse/useCatalogue.ts'
import { useCloning } from './create/useCloning.ts'
import { useDesign } from './create/useDesign.ts'
import { fetchProfilePhone } from './creator.ts'
import { useDraftUpload } from './mine/usePublishing.ts'
import { useShelf } from './mine/useShelf.ts'
import { ownVoicePreview, previewKey } from './previewAudio.ts'
import { type TargetSettings, useTarget } from './target/useTarget.ts'
import { usePreviewPlayer } from './usePreviewPlayer.ts'
import type { VoiceSlot } from './voiceSlots.ts'

export type StudioTab = 'browse' | 'design' | 'clone' | 'mine'

function createStudio(settings: TargetSettings) {
  const tab = ref<StudioTab>('browse')
  const shelf = useShelf()
  const catalogue = useCatalogue(shelf)
  const player = usePreviewPlayer()
  void fetchProfilePhone()

  const previewVoice = ({ id }: { id: string }) => player.toggle(id, () => ownVoicePreview(id))

  // A draft's audio is looked up in the speech cache and nowhere else: the service doesn't know
  // the draft and couldn't supply it.
  async function draftAudio({ id }: VoiceSlot) {
    const audio = await ttsCacheGet(previewKey(id))
    if (!audio) showToast('该音色暂无可试听音频，发布到广场后可试听', 'info')
    return audio
  }

  return {
    tab,
    openTab(next: StudioTab) {
      tab.value = next
    },
    listening: reactive({ isOpen: false, mode: 'takes' as 'takes' | 'clone' }),
    shelf,
    catalogue,
    player,
    upload: useDraftUpload(shelf, catalogue),
    design: useDesign(shelf, catalogue),
    cloning: useCloning(catalogue),
    target: useTarget(settings, () => [...shelf.slots.value, ...catalogue.items.value]),
    previewVoice,
    // A slot with localOnly set, such as "design_local_7" from an old shelf, goes to the cache;
    // other slots go through ownVoicePreview.
    previewSlot: (slot: VoiceSlot) =>
      slot.localOnly ? player.toggle(slot.id, () => draftAudio(slot)) : previewVoice(slot),
  }
}

type Studio = ReturnType<typeof createStudio>
const studioKey: InjectionKey<Studio> = Symbol('voice studio')

/** Opens the studio and provides it to its tabs, which keep their state while another is shown. */
export function provideStudio(settings: TargetSettings) {
  const studio = createStudio(settings)
  provide(studioKey, studio)
  return studio
}

export const useStudio = (): Studio => injected(studioKey)
