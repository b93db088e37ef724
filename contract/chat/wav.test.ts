/*
 * Encodes five samples with `encodeWavPcm16`, then reads the header and the samples back from the
 * raw buffer.
 */
import { expect, test } from 'vitest'
import { encodeWavPcm16 } from './wav.ts'

test('samples are clipped and cut toward zero behind a 44-byte header', () => {
  const { buffer } = encodeWavPcm16(Float32Array.of(-1, 1, 0.5, -0.5, 1.5), 14_700)
  const tag = (from: number, to: number) => new TextDecoder().decode(buffer.slice(from, to))
  expect([tag(0, 4), tag(8, 16), tag(36, 40)]).toEqual(['RIFF', 'WAVEfmt ', 'data'])
  const words = new Uint32Array(buffer, 0, 11)
  // Each place is a byte offset divided by four; 46 is 36 plus the 10 bytes of five samples.
  expect([1, 4, 6, 7, 10].map((place) => words[place])).toEqual([46, 16, 14_700, 29_400, 10])
  expect([...new Int16Array(buffer, 44)]).toEqual([-32768, 32767, 16383, -16384, 32767])
})
