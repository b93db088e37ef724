/*
 * Plays the game step by step through its pure functions, with chance fixed where an apple is
 * placed anew.
 */
import { expect, test } from 'vitest'
import { cellAt, type SnakeGame, snDir, snInit, snTick } from './snake.ts'

const started: SnakeGame = { ...snInit(), state: 'running' }
const after = (steps: number): SnakeGame => (steps ? snTick(after(steps - 1), () => 0) : started)

test('left alone, the snake eats at the third step and hits the wall at the sixth', () => {
  expect(after(3)).toMatchObject({ score: 1, apple: 0, snake: [54, 55, 56, 57] })
  // The head starts at x = 4, reaches 9 at the fifth step and would be at 10 at the sixth.
  expect([after(5).state, after(6).state]).toEqual(['running', 'over'])
})

test('it never reverses, and the last press before a step counts', () => {
  expect(snDir(started, 'left').queued).toBe('right')
  expect(snTick(snDir(snDir(started, 'up'), 'down')).snake.at(-1)).toBe(cellAt(4, 6))
})

test('its own tail is in the way', () => {
  // Up from cell 10 is cell 0, the tail.
  expect(snTick({ ...started, snake: [0, 1, 11, 10], queued: 'up' }).state).toBe('over')
})
