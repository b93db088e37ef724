import { ref, watch } from 'vue'
import { fromDataUrl } from '../kit/pictures.ts'

function blobOf(address: string): Blob | undefined {
  if (!/^data:image\/(png|jpeg|webp|gif);/.test(address)) return
  try {
    return fromDataUrl(address)
  } catch {
    return undefined // Damaged; the avatar falls back to its glyph
  }
}

/** A picture's address for use in many rows: the browser would parse a long data address anew for each of them. */
export function useShortAddress(picture: () => string) {
  const address = ref('')
  watch(
    picture,
    (long, _, onCleanup) => {
      const blob = blobOf(long)
      const short = blob ? URL.createObjectURL(blob) : long
      address.value = short
      if (blob) onCleanup(() => URL.revokeObjectURL(short))
    },
    { immediate: true },
  )
  return address
}
