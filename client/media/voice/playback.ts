/** "failed": the audio can't be loaded or decoded. "refused": the browser won't start it. */
type Outcome = 'ended' | 'stopped' | 'failed' | 'refused'

export interface Playback {
  audio: HTMLAudioElement
  /** Always settles, also when the sound is stopped or another one takes its place. */
  finished: Promise<Outcome>
  stop: () => void
}

let current: Playback | undefined

/** Plays audio or its address. Only one voice is heard at a time: whatever was playing stops. */
export function playSound(sound: Blob | string, { muted = false } = {}): Playback {
  current?.stop()
  const address = typeof sound === 'string' ? sound : URL.createObjectURL(sound)
  const audio = new Audio(address)
  audio.muted = muted
  let settle: ((outcome: Outcome) => void) | undefined
  const finished = new Promise<Outcome>((resolve) => {
    settle = resolve
  })

  function finish(outcome: Outcome) {
    if (!settle) return
    settle(outcome)
    settle = undefined
    audio.pause()
    if (address !== sound) URL.revokeObjectURL(address)
    if (current === playback) current = undefined
  }

  const playback = { audio, finished, stop: () => finish('stopped') }
  current = playback
  audio.addEventListener('ended', () => finish('ended'))
  audio.addEventListener('error', () => finish('failed'))
  audio.play().catch(({ name }: Error) => {
    // A pause before the first sound aborts the start; the audio can still be resumed
    if (name !== 'AbortError') finish(name === 'NotSupportedError' ? 'failed' : 'refused')
  })
  return playback
}

/** Waits until no voice is heard. */
export async function untilSilent() {
  while (current) await current.finished
}
