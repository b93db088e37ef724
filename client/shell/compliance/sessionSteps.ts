/*
 * When a session is entered, asks for the age only if no readable answer is stored, and starts the
 * usage watch.
 */
import type { SessionSteps } from '../steps.ts'
import { readAgeAnswer } from './ageAnswer.ts'
import { isAgeAsked } from './state.ts'
import { startUsageWatch } from './usageWatch.ts'

export default {
  entered() {
    isAgeAsked.value = readAgeAnswer() === undefined
    startUsageWatch()
  },
} satisfies SessionSteps
