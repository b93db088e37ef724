import { type StyleValue, useAttrs } from 'vue'

/** Splits a field's attributes: class and style place the whole field, all others belong to its input. */
export function useFieldAttrs() {
  const attrs = useAttrs()
  return {
    outer: () => ({ class: attrs.class as string | undefined, style: attrs.style as StyleValue }),
    inner: () => ({ ...attrs, class: undefined, style: undefined }),
  }
}
