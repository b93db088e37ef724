/*
 * Keeps a list of letters and its unread count in step: `take` fills both from a reply, and
 * `markRead` changes both on the screen without waiting for the service.
 */
import { ref } from 'vue'
import type { LifeLetter } from '../../../contract/characters/life.ts'
import { lifeClient } from '../lifeClient.ts'

/** A character's letters with their unread count. */
export function useLetters() {
  const letters = ref<LifeLetter[]>([])
  const unread = ref(0)

  function take(reply: { letters?: LifeLetter[]; unread?: number }) {
    if (!Array.isArray(reply.letters)) return
    letters.value = reply.letters
    unread.value = reply.unread ?? 0
  }

  function markRead(character: string, letter: LifeLetter) {
    // A letter already read must not lower the count or send a request again.
    if (letter.read) return
    letter.read = true
    unread.value = Math.max(0, unread.value - 1)
    lifeClient.letterRead(character, letter.id)
  }

  return { letters, unread, take, markRead }
}
