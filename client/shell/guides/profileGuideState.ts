/*
 * Holds the flag that sessionSteps sets after its delay and the overlay list reads and clears.
 */
import { ref } from 'vue'

export const isProfileGuideShown = ref(false)
