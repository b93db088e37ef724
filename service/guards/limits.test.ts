/*
 * Tests guessLimit against a clock set by hand, so that time passes only when a test moves it.
 */
import { expect, test } from 'vitest'
import { guessLimit } from './limits.ts'

const tooMany = { status: 429 }

test("right guesses don't count, and don't reset the count of wrong ones", async () => {
  const guesses = guessLimit({ now: () => 0 }, 2)
  await guesses.attempt('mine', () => false)
  for (let count = 0; count < 100; count++) await guesses.attempt('mine', () => true)
  await guesses.attempt('mine', () => undefined)
  // Both wrong guesses still count, since each right one took back only its own.
  await expect(guesses.attempt('mine', () => true)).rejects.toMatchObject(tooMany)
  expect(await guesses.attempt('yours', () => 'gift')).toBe('gift')
})

test('one guess tried on many accounts is stopped for a minute', async () => {
  let time = 0
  const guesses = guessLimit({ now: () => time })
  for (let account = 0; account < 60; account++) await guesses.attempt(String(account), () => false)
  await expect(guesses.attempt('next', () => true)).rejects.toMatchObject(tooMany)
  // Exactly a minute is enough: 0 > 60000 - 60000 is false, so all sixty guesses drop out.
  time += 60_000
  expect(await guesses.attempt('next', () => true)).toBe(true)
})
