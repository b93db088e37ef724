// The soft click of the typewriter: a short burst of noise that dies away.
import { soundContext } from '../../kit/synth.ts'

let click: { context: AudioContext; gain: GainNode; sound: AudioBuffer } | undefined

function prepared() {
  const context = soundContext()
  if (click || !context) return click
  const length = Math.floor(context.sampleRate * 0.12)
  const sound = context.createBuffer(1, length, context.sampleRate)
  const samples = sound.getChannelData(0)
  let rumble = 0
  for (let at = 0; at < length; at++) {
    const white = Math.random() * 2 - 1
    rumble = (rumble + 0.35 * white) * 0.985
    samples[at] = (0.72 * white + 0.28 * rumble) * (1 - at / length)
  }
  const gain = context.createGain()
  gain.gain.value = 0.7
  gain.connect(context.destination)
  click = { context, gain, sound }
  return click
}

/** Call it within a gesture: only then does the platform let sound begin. */
export function resumeTypewriter() {
  prepared()
}

export function typewriterClick() {
  const ready = prepared()
  // Clicks queued on a suspended context would all sound at once later
  if (ready?.context.state !== 'running') return
  const source = ready.context.createBufferSource()
  source.buffer = ready.sound
  source.connect(ready.gain)
  source.start()
}
