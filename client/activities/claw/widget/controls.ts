// The listeners sit on the widget's own elements, so they end with them.

import { clamp } from '../../../kit/numbers.ts'
import type { ClawState } from './ClawState.ts'
import type { ClawView } from './ClawView.ts'

const FULL_TILT = 26
const ARROWS = new Map([
  ['ArrowLeft', -1],
  ['ArrowRight', 1],
])

function bindKeyboard(game: ClawState, view: ClawView) {
  view.root.addEventListener('keydown', (event) => {
    if (view.infoOpen) {
      if (event.key !== 'Escape') return
      event.stopPropagation() // Else it would also close the dialog that hosts the widget
      return view.toggleInfo(false)
    }
    if (game.verified) return
    const direction = ARROWS.get(event.key)
    // A focused button turns Space and Enter into its own click
    const isPress = [' ', 'Enter'].includes(event.key) && !(event.target instanceof HTMLButtonElement)
    if (direction || isPress) event.preventDefault()
    if (direction) game.dir = direction
    if (isPress && !event.repeat) game.action()
  })
  view.root.addEventListener('keyup', ({ key }) => {
    if (ARROWS.has(key)) game.dir = 0
  })
}

function bindJoystick(game: ClawState, { joystick, stick }: ClawView) {
  let held: { id: number; x: number } | undefined

  function tilt(offset: number) {
    game.dir = offset / FULL_TILT
    stick.style.transform = `rotate(${offset * 1.05}deg)`
  }
  function release({ pointerId }: PointerEvent) {
    if (pointerId !== held?.id) return
    held = undefined
    stick.style.transition = ''
    tilt(0)
  }

  joystick.addEventListener('pointerdown', ({ pointerId, clientX }) => {
    if (game.verified) return
    held = { id: pointerId, x: clientX }
    stick.style.transition = 'none'
    joystick.setPointerCapture(pointerId)
  })
  joystick.addEventListener('pointermove', ({ pointerId, clientX }) => {
    if (pointerId === held?.id) tilt(clamp(clientX - held.x, -FULL_TILT, FULL_TILT))
  })
  joystick.addEventListener('pointerup', release)
  joystick.addEventListener('pointercancel', release)
}

export function bindControls(game: ClawState, view: ClawView) {
  bindKeyboard(game, view)
  bindJoystick(game, view)
  view.button.addEventListener('click', () => {
    // The button is disabled during the dive, and the keys must go on working
    view.root.focus({ preventScroll: true })
    game.action()
  })
}
