import { encodeWavPcm16 } from '../../../../contract/chat/wav.ts'

const LONGEST_SECONDS = 30

export const isVideo = ({ type, name }: File) =>
  type.startsWith('video/') || /\.(mp4|mov|webm|mkv|avi|m4v)$/i.test(name)

/** The first 30 seconds of the first two channels, mixed to one. */
function monoOf(audio: AudioBuffer) {
  const mixed = new Float32Array(Math.min(audio.length, audio.sampleRate * LONGEST_SECONDS))
  const channels = Math.min(audio.numberOfChannels, 2)
  for (let channel = 0; channel < channels; channel++) {
    const samples = audio.getChannelData(channel)
    for (let at = 0; at < mixed.length; at++) mixed[at] = (mixed[at] ?? 0) + (samples[at] ?? 0) / channels
  }
  return mixed
}

/** A recording as a small WAV file. One that the browser can't decode is left as it is, for the service to try. */
export async function convertCloneSample(file: File): Promise<File> {
  let context: AudioContext | undefined
  try {
    const bytes = await file.arrayBuffer()
    context = new AudioContext()
    const audio = await context.decodeAudioData(bytes)
    return new File([encodeWavPcm16(monoOf(audio), audio.sampleRate)], 'sample.wav', { type: 'audio/wav' })
  } catch {
    return file
  } finally {
    void context?.close()
  }
}
