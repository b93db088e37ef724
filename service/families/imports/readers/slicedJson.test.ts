/*
 * Checks that JSON cut at arbitrary places reads as the same value, and that a text without its
 * end is refused.
 */
import { expect, test } from 'vitest'
import { jsonReader } from './slicedJson.ts'

const value = {
  long: '说"\\'.repeat(120_000),
  rows: Array.from({ length: 9000 }, (_, at) => ({ at, text: '在吗 "]}', seen: null })),
}
const text = JSON.stringify(value, null, 1)
const cut = (whole: string, size: number) =>
  Array.from({ length: Math.ceil(whole.length / size) }, (_, at) => whole.slice(at * size, (at + 1) * size))

test.each([9973, 131_073, 262_144])('a text in pieces of %i reads as it does whole', async (size) => {
  // The first piece is nothing but blanks, so the reader must go on to the next before it finds a
  // value.
  const reader = jsonReader(cut(`${' '.repeat(size)}${text}\n`, size))
  expect(JSON.stringify(await reader.next())).toBe(JSON.stringify(value))
  expect(reader.hasMore()).toBe(false)
  await expect(jsonReader(cut(text.slice(0, 300_000), size)).next()).rejects.toThrow('文件不完整或已损坏')
})
