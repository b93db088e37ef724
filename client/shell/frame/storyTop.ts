import { ref } from 'vue'

/** What the open story puts into the bar: its title, and whether it has a menu. */
interface StoryTop {
  label: string
  menu: boolean
}

declare global {
  interface Window {
    /** Opens the story's chapter menu, while a story is shown. */
    __storyOpenMenu?: () => void
  }
}

export const storyTop = ref<StoryTop>()

/** A false value clears the record. */
export function setStoryTop(record: StoryTop | null | false | undefined) {
  storyTop.value = record || undefined
}
