/*
 * Drives the switch with quick taps and scripted answers, then compares what it shows at once,
 * what it settles on, what each tap resolves to and how many toasts appear.
 */
import { expect, test } from 'vitest'
import { ref } from 'vue'
import { toasts } from '../notices/notices.ts'
import { savedSwitch } from './savedSwitch.ts'

/** Taps as often as there are answers; a `false` is a refusal. */
async function tap(before: boolean | undefined, answers: boolean[]) {
  const isOn = ref(before)
  const wanted: boolean[] = []
  let last: Promise<unknown> = Promise.resolve()
  const toggle = savedSwitch(isOn, (next) => {
    // `push` returns the new length, so the first tap gets answer 0, the second answer 1. Chaining
    // on `last` makes the answers arrive in tap order.
    const isTaken = answers[wanted.push(next) - 1]
    last = last.then(() => ({ success: isTaken }))
    return last
  })
  // All taps start before any answer arrives, so the value read next is the unconfirmed one.
  const told = answers.map(toggle)
  const shownAtOnce = isOn.value
  return { done: await Promise.all(told), shownAtOnce, after: isOn.value, wanted }
}

// In the fourth row two taps want true, then false. The first is kept, the second refused, so the
// switch ends on true, yet both resolve with false.
test.each([
  { before: true, answers: [true], shownAtOnce: false, after: false, done: [true] },
  { before: true, answers: [false], shownAtOnce: false, after: true, done: [false] },
  { before: false, answers: [false, false], shownAtOnce: false, after: false, done: [false, false] },
  { before: false, answers: [true, false], shownAtOnce: false, after: true, done: [false, false] },
  { before: false, answers: [false, true], shownAtOnce: false, after: false, done: [false, true] },
  { before: undefined, answers: [true], shownAtOnce: undefined, after: undefined, done: [false] },
])('from $before, taps answered with $answers leave it $after', async ({ before, answers, ...rest }) => {
  toasts.value = []
  const { wanted, ...seen } = await tap(before, answers)
  expect(seen).toEqual(rest)
  expect(wanted).toHaveLength(before === undefined ? 0 : answers.length)
  expect(toasts.value).toHaveLength(answers.filter((isTaken) => !isTaken).length)
})
