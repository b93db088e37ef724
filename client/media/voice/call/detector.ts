import { checkMicrophone } from '../microphone.ts'

export interface Detector {
  /** Opens the microphone again; no effect while running. */
  start: () => void
  /** Releases the microphone and drops an utterance in progress. */
  pause: () => void
  destroy: () => void
}

export const DETECTOR_RATE = 16_000
const FILES = '/vad-lib/'

/**
 * Listens for utterances, from the moment it resolves. `onLost`: the microphone couldn't be opened again after a pause.
 * The library and its model are large, so they load only here.
 */
export async function createDetector(
  onUtterance: (samples: Float32Array) => void,
  onLost: (failure: unknown) => void,
): Promise<Detector> {
  checkMicrophone()
  const { MicVAD } = await import('@ricky0123/vad-web/dist/real-time-vad')
  let stream: MediaStream | undefined
  async function openMicrophone() {
    const audio = { channelCount: 1, echoCancellation: true, autoGainControl: true, noiseSuppression: true }
    stream = await navigator.mediaDevices.getUserMedia({ audio })
    return stream
  }

  const vad = await MicVAD.new({
    model: 'v5',
    baseAssetPath: FILES,
    onnxWASMBasePath: FILES,
    ortConfig: ({ env }) => {
      env.logLevel = 'error'
      env.wasm.numThreads = 1
    },
    positiveSpeechThreshold: 0.3,
    negativeSpeechThreshold: 0.25,
    // 43, 25 and 12 frames of 32 ms
    redemptionMs: 1376,
    preSpeechPadMs: 800,
    minSpeechMs: 384,
    submitUserSpeechOnPause: false,
    getStream: openMicrophone,
    resumeStream: openMicrophone,
    onSpeechEnd: onUtterance,
  }).catch((failure) => {
    // The library leaves the microphone open when a later step of its start fails
    for (const track of stream?.getTracks() ?? []) track.stop()
    throw failure
  })

  // One step after another: a pause that overtook a start would leave the new stream open
  let last = Promise.resolve()
  const inTurn = (step: () => Promise<void>, onFailure: (failure: unknown) => void) => () => {
    last = last.then(step).catch(onFailure)
  }
  return {
    start: inTurn(vad.start, onLost),
    pause: inTurn(vad.pause, console.warn),
    destroy: inTurn(vad.destroy, console.warn),
  }
}
