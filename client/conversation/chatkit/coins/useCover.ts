import { ref, shallowRef } from 'vue'
import type { StarSendKind } from '../../../../contract/money/coins.ts'
import { scalePicture, toDataUrl } from '../../../kit/pictures.ts'
import { deviceStorage } from '../../../kit/storage.ts'
import { type CoverTheme, coverThemeOf } from './covers.ts'

/** The picture is kept with every card in the chat's records, so it has to be small. */
const COVER_LIMITS = { side: 720, quality: 0.75 }

/** The cover that was last chosen for this kind of send. */
export function useCover(kind: StarSendKind) {
  const themeKey = `rerev_star_cover_${kind}_theme` as const
  const imageKey = `rerev_star_cover_${kind}_img` as const
  const theme = shallowRef(coverThemeOf(kind, deviceStorage.text(themeKey) ?? ''))
  const image = ref(deviceStorage.text(imageKey) ?? '')
  const isPanelOpen = ref(false)

  function pickTheme(picked: CoverTheme) {
    theme.value = picked
    image.value = ''
    deviceStorage.remove(imageKey)
    deviceStorage.setText(themeKey, picked.id)
    isPanelOpen.value = false
  }

  async function pickImage(file: Blob) {
    try {
      image.value = await toDataUrl(await scalePicture(file, COVER_LIMITS))
    } catch {
      return // Not a picture: the cover stays as it was
    }
    // With a full storage it lasts for this visit, and the older picture doesn't come back
    if (!deviceStorage.setText(imageKey, image.value)) deviceStorage.remove(imageKey)
    isPanelOpen.value = false
  }

  return { theme, image, isPanelOpen, pickTheme, pickImage }
}
