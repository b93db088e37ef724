import { onScopeDispose, ref, shallowRef } from 'vue'
import { sleep } from '../../kit/time.ts'
import { refreshCredits } from '../../shell/stores/userStore.ts'
import { fetchSpeech, type Speaker } from './fetchSpeech.ts'
import { type Playback, playSound, untilSilent } from './playback.ts'

interface Reading<Message = unknown> {
  text: string
  charge?: boolean
  /** The screen shows no playback controls for it. */
  silent?: boolean
  message?: Message
}

interface SpeechSettings<Message> {
  /** Asked for every segment, so that a newly chosen voice takes effect at once. */
  speakerOf: (reading: Reading<Message>) => Speaker
  /** The segments of a text, cleaned for speech. */
  split: (text: string) => string[]
  cachesClones?: boolean
  /** The pause between two queued readings. */
  gapMs?: number
  /** Asked when a queued reading's turn comes; one that is no longer allowed is dropped. */
  isAllowed?: (reading: Reading<Message>) => boolean
  onFirstAudio?: (audio: Blob, reading: Reading<Message>) => void
}

/** Reads texts aloud for one screen, segment by segment with one fetched ahead. The speech ends with the screen. */
export function useSpeech<Message = unknown>(settings: SpeechSettings<Message>) {
  /** What is being fetched or played. */
  const current = shallowRef<Reading<Message>>()
  /** A reading that isn't silent has begun to sound. */
  const isPlaying = ref(false)
  const isPaused = ref(false)
  let queue: Reading<Message>[] = []
  let isPumping = false
  let isClosed = false
  /** Grows with every new reading and every stop; an older reading ends at its next step. */
  let generation = 0
  let playback: Playback | undefined
  let running: Promise<void> | undefined

  function interrupt() {
    generation++
    playback?.stop()
    playback = undefined
    current.value = undefined
    isPlaying.value = false
    isPaused.value = false
  }

  async function read(reading: Reading<Message>, isCurrent: () => boolean) {
    const segments = settings.split(reading.text)
    const synthesizeChatSegment = (text: string | undefined) =>
      text === undefined
        ? undefined
        : fetchSpeech(settings.speakerOf(reading), text, {
            fields: reading.charge ? { charge: true } : {},
            cachesClones: settings.cachesClones,
            noCreditsText: '积分不足，无法语音朗读',
            isWanted: isCurrent,
          })
    let next = synthesizeChatSegment(segments[0])
    for (const place of segments.keys()) {
      const audio = await next
      if (!audio || !isCurrent()) return
      next = synthesizeChatSegment(segments[place + 1])
      if (place === 0) settings.onFirstAudio?.(audio, reading)
      playback = playSound(audio)
      if (isPaused.value) playback.audio.pause()
      isPlaying.value = !reading.silent
      if ((await playback.finished) === 'stopped') return
      playback = undefined
    }
  }

  /** Reads a text now, in place of what is being read. Resolves when the reading ends, fails or is superseded. */
  function speakReply(reading: Reading<Message>): Promise<void> {
    if (!reading.text || isClosed) return Promise.resolve()
    interrupt()
    const own = generation
    current.value = reading
    running = read(reading, () => own === generation).finally(() => {
      if (own === generation) interrupt()
      if (reading.charge) void refreshCredits()
    })
    return running
  }

  async function pump() {
    isPumping = true
    try {
      while (queue.length) {
        // What the user asked to hear isn't cut off by what is read automatically
        while (current.value) await running
        await untilSilent()
        if (current.value) continue
        const reading = queue.shift()
        if (!reading || settings.isAllowed?.(reading) === false) continue
        await speakReply(reading)
        if (settings.gapMs) await sleep(settings.gapMs)
      }
    } finally {
      isPumping = false
    }
  }

  /** Reads a text after those that are waiting: charged and silent unless it says otherwise. */
  function enqueueSpeech(reading: Reading<Message>) {
    if (!reading.text || isClosed) return
    queue.push({ charge: true, silent: true, ...reading })
    if (!isPumping) void pump()
  }

  function stopSpeech() {
    queue = []
    interrupt()
  }

  function togglePause() {
    if (!current.value) return
    isPaused.value = !isPaused.value
    if (isPaused.value) playback?.audio.pause()
    else playback?.audio.play().catch(playback.stop)
  }

  onScopeDispose(() => {
    isClosed = true
    stopSpeech()
  })
  return { current, isPlaying, isPaused, speakReply, enqueueSpeech, stopSpeech, togglePause }
}
