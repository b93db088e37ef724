import { ref, watch } from 'vue'

function blobOf(address: string): Blob | undefined {
  const [head, type] = /^data:(image\/(?:png|jpeg|webp|gif));base64,/.exec(address) ?? []
  if (!head) return
  try {
    const signs = atob(address.slice(head.length))
    const bytes = new Uint8Array(signs.length)
    for (let place = 0; place < signs.length; place++) bytes[place] = signs.charCodeAt(place)
    return new Blob([bytes], { type })
  } catch {
    return undefined // Damaged; the avatar falls back to its sign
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
