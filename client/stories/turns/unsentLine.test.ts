/*
 * Checks that `keptLine` drops lines spoken apart by characters, but keeps the whole text when one
 * of them is missing.
 */
import { expect, test } from 'vitest'
import { turnOf } from './foldEvent.ts'
import { keepLine, keptLine } from './unsentLine.ts'

test.each([
  ['走吧', '走吧'],
  ['等等\n起雾了', ''],
  ['等等\n走吧', '等等\n走吧'],
])('of %j, what the story does not hold yet is kept', (line, kept) => {
  keepLine('s1', line)
  const turns = ['等等', '起雾了'].map((text) => turnOf('char', text, '阿婆'))
  expect(keptLine({ id: 's1', turns })).toBe(kept)
})
