/*
 * Checks that a stored dark choice darkens the document root while the page's effect scope lives,
 * and that stopping the scope undoes it.
 */
import { expect, test } from 'vitest'
import { effectScope } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'
import { useStoredDarkLook } from './darkLook.ts'

test('the dark look of the login page ends with the page', () => {
  deviceStorage.setText('mi-rel-dark', 'true')
  const page = effectScope()
  page.run(useStoredDarkLook)
  expect(document.documentElement.dataset.page).toBe('dark')
  page.stop()
  expect(document.documentElement.dataset.page).not.toBe('dark')
})
