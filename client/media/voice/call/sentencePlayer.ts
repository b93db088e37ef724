import { type Playback, playSound } from '../playback.ts'

const FETCHED_AHEAD = 2

interface Sentence {
  text: string
  audio?: Promise<Blob | undefined>
}

interface PlayerSettings {
  synthesizeSegment: (text: string) => Promise<Blob | undefined>
  isMuted: () => boolean
  /** The queue has run empty by itself. */
  onDrained: () => void
}

/** Plays sentences as they are added, with the next two fetched ahead. One without audio is skipped. */
export function sentencePlayer({ synthesizeSegment, isMuted, onDrained }: PlayerSettings) {
  /** The waiting sentences of the run under way. A run whose queue was replaced stops at its next step. */
  let queue: Sentence[] | undefined
  let playback: Playback | undefined

  async function playSegmentQueue(own: Sentence[]) {
    while (own.length && !isMuted()) {
      for (const sentence of own.slice(0, FETCHED_AHEAD + 1))
        sentence.audio ??= synthesizeSegment(sentence.text)
      const audio = await own.shift()?.audio
      if (queue !== own) return
      if (!audio) continue
      playback = playSound(audio, { muted: isMuted() })
      await playback.finished
      if (queue !== own) return
    }
    queue = undefined
    onDrained()
  }

  return {
    add(texts: string[]) {
      const sentences = texts.map((text) => ({ text }))
      if (queue) return void queue.push(...sentences)
      queue = sentences
      void playSegmentQueue(queue)
    },
    stopPlayback() {
      queue = undefined
      playback?.stop()
    },
    applyMute() {
      if (playback) playback.audio.muted = isMuted()
    },
  }
}
