/*
 * Types out a remark picked by the song's id, adding one character at each run of a timer that
 * starts itself again until the line is complete.
 */
import { ref } from 'vue'
import { useTimeout } from '../../../kit/useTimeout.ts'

const TYPING_MS = 55

const lines = [
  '先别说话，听这段。',
  '这个节拍刚好，像今天的心情。',
  '你挑的歌，我记住名字了。',
  '副歌再来一遍的时候，记得喊我。',
  '声音再大一点，屋子就满了。',
  '听到这儿，忽然想问你今天累不累。',
  '这首结束前，我们先不下结论。',
  '耳机分你一半，剩下的都归你。',
]

/** The character's remark on a song, typed out. A song always gets the same one. */
export function useReaction() {
  const reaction = ref('')
  const timer = useTimeout()

  function startReaction(songId: string) {
    // The sum depends only on the id: 'ab' gives 97 + 98 = 195, and 195 % 8 = 3 picks the fourth
    // line.
    const sum = songId.split('').reduce((all, unit) => all + unit.charCodeAt(0), 0)
    const line = lines[sum % lines.length] ?? ''
    const type = () => {
      reaction.value = line.slice(0, reaction.value.length + 1)
      if (reaction.value !== line) timer.start(TYPING_MS, type)
    }
    reaction.value = ''
    timer.start(TYPING_MS, type)
  }

  return { reaction, startReaction }
}
