const HEADER_BYTES = 44

/** A WAV file of one channel of 16-bit samples. */
export function wavOf(samples: Int16Array, rate: number): Uint8Array<ArrayBuffer> {
  const size = samples.length * 2
  const file = new Uint8Array(HEADER_BYTES + size)
  const view = new DataView(file.buffer)
  const writeTag = (offset: number, tag: string) => file.set(new TextEncoder().encode(tag), offset)

  writeTag(0, 'RIFF')
  view.setUint32(4, 36 + size, true)
  writeTag(8, 'WAVEfmt ')
  view.setUint32(16, 16, true) // Length of the format block
  view.setUint16(20, 1, true) // Linear PCM
  view.setUint16(22, 1, true) // Channels
  view.setUint32(24, rate, true)
  view.setUint32(28, rate * 2, true) // Bytes per second
  view.setUint16(32, 2, true) // Bytes per frame
  view.setUint16(34, 16, true) // Bits per sample
  writeTag(36, 'data')
  view.setUint32(40, size, true)
  for (let at = 0; at < samples.length; at++) view.setInt16(HEADER_BYTES + at * 2, samples[at] ?? 0, true)
  return file
}

/** A WAV file of samples between -1 and 1; louder ones are clipped. */
export function encodeWavPcm16(samples: Float32Array, rate: number) {
  const scaled = new Int16Array(samples.length)
  for (let at = 0; at < samples.length; at++) {
    const sample = Math.max(-1, Math.min(1, samples[at] ?? 0))
    scaled[at] = sample * (sample < 0 ? 32768 : 32767)
  }
  return wavOf(scaled, rate)
}
