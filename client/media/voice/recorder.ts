// The one microphone capture of the client. Every handle drives the same engine, under the options of the latest one.
import { encodeWavPcm16 } from '../../../contract/chat/wav.ts'
import { base64Of } from './base64.ts'
import { checkMicrophone } from './microphone.ts'

export interface VoiceRecording {
  /** The WAV file without a data-URL prefix; empty when nothing was recorded. */
  base64: string
  /**
   * Null only when stop() finds no stream. If the base64 step fails, the blob is still there and
   * only the text is empty.
   */
  blob: Blob | null
  /**
   * Clock time from the start of the capture to its stop, not the length of the kept samples.
   */
  durationMs: number
  hadSpeech: boolean
}

export interface RecorderOptions {
  /**
   * Counted in kept samples; 0 or nothing means 30.
   */
  maxSec?: number
  /** Silence after speech that ends the recording. */
  silenceSec?: number
  /** Gets the RMS level of every block. */
  onVolume?: (level: number) => void
  onAutoStop?: (recording: VoiceRecording) => void
}

const TARGET_RATE = 16_000
/**
 * Level, silence and length are checked once per block, about every 85 ms at 48 kHz.
 */
const BLOCK_FRAMES = 4096
const SPEECH_LEVEL = 0.008
const WARM_AFTER_RECORDING_MS = 20_000
const WARM_AFTER_PREPARE_MS = 90_000

let options: RecorderOptions = {}
let stream: MediaStream | undefined
let request: Promise<void> | undefined
/** False after a release, so that a microphone that is granted later is closed at once. */
let isWanted = false
let context: AudioContext | undefined
/** Set while a recording runs. */
let chain: { source: AudioNode; processor: ScriptProcessorNode } | undefined
let releaseTimer: ReturnType<typeof setTimeout> | undefined
/** Counts stops, cancels and releases: a start that was waiting meanwhile gives up. */
let endings = 0

let blocks: Float32Array[] = []
let keptCount = 0
let outputRate = TARGET_RATE
let startedAt = 0
/**
 * Grows only once speech was heard, so silence before the first word never ends a recording early.
 */
let silenceMs = 0
let hasSpeech = false

const log = (line: string) => console.log(`[mic] ${line}`)

/**
 * Swallows both a throw and a rejection. The step runs at once, up to its first await, and
 * stopByItself relies on that.
 */
function quietly(step: () => unknown) {
  try {
    void Promise.resolve(step()).catch(() => {})
  } catch {
    // Neither a listener nor a failing clean-up may break the recording
  }
}

function armRelease(ms: number) {
  clearTimeout(releaseTimer)
  log(`release in ${ms} ms`)
  releaseTimer = setTimeout(() => {
    log('release timer fired')
    void release()
  }, ms)
}

function closeStream() {
  for (const track of stream?.getTracks() ?? []) quietly(() => track.stop())
  stream = undefined
}

async function requestMicrophone() {
  // Stands outside the try, so that its own message isn't replaced by the one about system
  // settings.
  checkMicrophone()
  try {
    const audio = { echoCancellation: true, noiseSuppression: true, autoGainControl: true }
    stream = await navigator.mediaDevices.getUserMedia({ audio })
    log('got the stream')
    if (!isWanted) closeStream()
  } catch (cause) {
    log(`request failed: ${String(cause)}`)
    throw new Error('请在系统设置中允许「vu」使用麦克风后重试', { cause })
  }
}

/** Everyone who waits for the microphone shares one request. */
function openMicrophone() {
  isWanted = true
  // Cleared on success and on failure alike, so that a later call can ask again.
  request ??= requestMicrophone().finally(() => {
    request = undefined
  })
  return request
}

async function prepare() {
  clearTimeout(releaseTimer)
  log(stream ? 'prepare: reusing the held stream' : 'prepare: requesting')
  if (!stream) await openMicrophone()
  // A release may have dropped the stream during the wait, and a start may have begun a recording
  // that this timer would cut off.
  if (stream && !chain) armRelease(WARM_AFTER_PREPARE_MS)
}

function forgetSpeech() {
  silenceMs = 0
  hasSpeech = false
}

function forgetBlocks() {
  blocks = []
  keptCount = 0
}

async function start() {
  if (chain) return
  // Taken before the first await; any ending from here on makes the two checks below give up.
  const endingsBefore = endings
  log(stream ? 'start: reusing the warm stream' : 'start: cold request')
  if (!stream) {
    await openMicrophone()
    // In case the button was released meanwhile
    if (stream && !chain) armRelease(WARM_AFTER_RECORDING_MS)
  }
  if (endings !== endingsBefore) return
  context ??= new AudioContext()
  if (context.state === 'suspended') await context.resume().catch(() => {})
  // Resuming takes time too, so everything is checked again. No await follows until the chain is
  // set, so two starts can't both build one.
  if (endings !== endingsBefore || chain || !stream) return

  forgetBlocks()
  forgetSpeech()
  startedAt = Date.now()
  const { sampleRate } = context
  // Only whole steps are taken: 48,000 Hz gives step 3 and 16,000 Hz, 44,100 Hz gives step 3 and
  // 14,700 Hz. The WAV must therefore carry outputRate, not TARGET_RATE.
  const step = Math.max(1, Math.round(sampleRate / TARGET_RATE))
  outputRate = Math.floor(sampleRate / step)
  const source = context.createMediaStreamSource(stream)
  const processor = context.createScriptProcessor(BLOCK_FRAMES, 1, 1)
  processor.onaudioprocess = ({ inputBuffer }) => {
    // Drops blocks that still arrive from a capture that has ended.
    if (chain?.processor !== processor) return
    takeBlock(inputBuffer.getChannelData(0), step, (BLOCK_FRAMES / sampleRate) * 1000)
  }
  source.connect(processor)
  processor.connect(context.destination) // It writes nothing, but runs only while it is connected
  chain = { source, processor }
  // Otherwise the timer of the warm stream would close the microphone in the middle of the
  // recording.
  clearTimeout(releaseTimer)
  log('start: capture running')
}

function takeBlock(samples: Float32Array, step: number, blockMs: number) {
  let energy = 0
  for (const sample of samples) energy += sample * sample
  const level = Math.sqrt(energy / samples.length)
  quietly(() => options.onVolume?.(level))

  if (level >= SPEECH_LEVEL) {
    hasSpeech = true
    silenceMs = 0
  } else if (hasSpeech) silenceMs += blockMs
  // Returns before the block is kept. At 44.1 kHz a block lasts 92.9 ms, so the 22nd silent one in
  // a row passes 2 s and is left out.
  if (hasSpeech && silenceMs >= (options.silenceSec || 2) * 1000) return stopByItself()

  const kept = new Float32Array(Math.ceil(samples.length / step))
  // Keeps one sample in every step without averaging: 4096 frames at step 3 give 1366, the last of
  // them from index 4095.
  for (let at = 0; at < kept.length; at++) kept[at] = samples[at * step] ?? 0
  blocks.push(kept)
  keptCount += kept.length
  // Checked after the block is kept, so a recording may run over the limit by less than one block.
  if (keptCount / outputRate >= (options.maxSec || 30)) stopByItself()
}

function stopByItself() {
  // Read before the wait, so the result goes to the listener of this recording even if a new
  // handle replaces the options meanwhile.
  const { onAutoStop } = options
  quietly(async () => {
    // The chain is already unset when stop() first waits, so the next block can't trigger a second
    // stop.
    const recording = await stop()
    onAutoStop?.(recording)
  })
}

function endCapture() {
  // Counted even when nothing is running, since a start may still be waiting for the permission.
  endings++
  for (const node of Object.values(chain ?? {})) quietly(() => node.disconnect())
  chain = undefined
}

async function stop(): Promise<VoiceRecording> {
  endCapture()
  if (!stream) {
    log('stop: no stream, empty result')
    return { base64: '', blob: null, durationMs: 0, hadSpeech: false }
  }
  log('stop: capture stopped, stream kept warm')
  armRelease(WARM_AFTER_RECORDING_MS)
  const samples = new Float32Array(keptCount)
  let end = 0
  for (const block of blocks) {
    samples.set(block, end)
    end += block.length
  }
  forgetBlocks()
  const blob = new Blob([encodeWavPcm16(samples, outputRate)], { type: 'audio/wav' })
  // Put together before the await below, because a new start could reset the start time and the
  // speech flag while the blob is being encoded.
  const heard = { blob, durationMs: Date.now() - startedAt, hadSpeech: hasSpeech }
  return { ...heard, base64: await base64Of(blob).catch(() => '') }
}

async function cancel() {
  log('cancel')
  endCapture()
  armRelease(WARM_AFTER_RECORDING_MS)
  forgetBlocks()
  forgetSpeech()
}

async function release() {
  log('release')
  clearTimeout(releaseTimer)
  // A request that is still open can't be called back; this makes it close its stream once
  // granted.
  isWanted = false
  endCapture()
  closeStream()
  quietly(() => context?.close())
  context = undefined
  forgetBlocks()
  forgetSpeech()
}

export function createVoiceRecorder(given: RecorderOptions = {}) {
  // Takes effect at once, even for a recording that another handle has started.
  options = given
  forgetSpeech()
  return {
    prepare,
    start,
    stop,
    cancel,
    release,
    isPrepared: () => stream !== undefined,
    isRecording: () => chain !== undefined,
  }
}

export type VoiceRecorder = ReturnType<typeof createVoiceRecorder>
