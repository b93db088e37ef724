import { vi } from 'vitest'

/** An answer of the service that is speech. */
export const speech = (headers: Record<string, string> = {}) =>
  new Response(new Uint8Array(600), { headers: { 'content-type': 'audio/wav', ...headers } })

/** Replaces the loudspeaker. Sounds play until the test ends them. */
export function fakeSpeaker() {
  const played: HTMLAudioElement[] = []
  const sounding = new Set<HTMLAudioElement>()
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (this: HTMLAudioElement) {
    if (!played.includes(this)) played.push(this)
    sounding.add(this)
  })
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockImplementation(function (this: HTMLAudioElement) {
    sounding.delete(this)
  })
  return { played, sounding, finish: (how = 'ended') => played.at(-1)?.dispatchEvent(new Event(how)) }
}

/** Replaces the microphone and the audio system behind the recorder. */
export function fakeMicrophone(sampleRate = 48_000) {
  const open = new Set<object>()
  const node = () => ({ connect() {}, disconnect() {} })
  let processor: { onaudioprocess?: (event: object) => void } = {}

  function newStream() {
    const track = { stop: () => open.delete(track) }
    open.add(track)
    return { getTracks: () => [track] }
  }
  const getUserMedia = vi.fn<() => Promise<object>>(async () => newStream())
  vi.stubGlobal('navigator', Object.create(navigator, { mediaDevices: { value: { getUserMedia } } }))
  vi.stubGlobal(
    'AudioContext',
    class {
      sampleRate = sampleRate
      createMediaStreamSource = node
      close() {}
      createScriptProcessor() {
        processor = { ...node(), onaudioprocess: undefined }
        return processor
      }
    },
  )
  vi.spyOn(console, 'log').mockImplementation(() => {})

  return {
    getUserMedia,
    newStream,
    /** The streams that nobody has closed. */
    open,
    /** Captures blocks of 4096 samples at one level. */
    hear(level: number, blocks = 1) {
      const samples = new Float32Array(4096).fill(level)
      for (let block = 0; block < blocks; block++) {
        processor.onaudioprocess?.({ inputBuffer: { getChannelData: () => samples } })
      }
    },
  }
}
