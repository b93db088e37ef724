/*
 * Adds a game through the window function in the middle of a drag, then drops the lifted icon and
 * checks that both changes last.
 */
import { expect, test } from 'vitest'
import { mountComposable } from '../../testing/mountScreen.ts'
import { lift, stepDrag } from './drag/drag.ts'
import { useLauncher } from './useLauncher.ts'
import { publishLauncherFunctions } from './windowFunctions.ts'

test('the icon of a game whose download ends during a drag is still there after the drop', async () => {
  const { state: launcher } = await mountComposable(useLauncher)
  publishLauncherFunctions(launcher)
  // Must come before the lift, as `turnTo` does nothing during a drag.
  launcher.turnTo(1)
  const at = { x: 50, y: 150 }
  launcher.show(lift(launcher.scene(), { id: 'app:album' }, at, 0))
  window.__addGameIcon?.({ id: 'lanterns', name: '熄灯' })

  const geometry = {
    grid: { left: 10, top: 100 },
    cell: 80,
    sides: { left: 0, right: 364 },
    deleteStrip: { left: 0, top: 0, right: 364, bottom: 60 },
  }
  // With 80 px cells, 304 px right and 392 px down from the grid's corner is column 3, row 4: cell
  // 4 × 4 + 3 = 19.
  const emptyCell = { x: 314, y: 492 }
  launcher.show(
    stepDrag(launcher.scene(), { kind: 'drop', at: emptyCell }, geometry, launcher.rows.value, 900),
  )
  const ids = launcher.layout.value.blocks.map(({ id }) => id)
  expect(ids).toContain('game:lanterns')
  expect(launcher.layout.value.blocks.find(({ id }) => id === 'app:album')?.gridIndex).toBe(19)
})
