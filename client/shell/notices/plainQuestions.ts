import { type Component, watchEffect } from 'vue'
import { entry, question } from './notices.ts'

/** Asks with the platform's dialogs. Those can't hide what is typed, so a request for a password counts as cancelled. */
export const PlainQuestions: Component = {
  setup() {
    watchEffect(() => {
      if (question.show) question.answer(confirm(question.plainText))
      if (entry.show) entry.answer(entry.password ? null : prompt(entry.text || entry.title, entry.value))
    })
    return () => null
  },
}
