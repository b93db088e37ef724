// Everything that moves with each frame: the glass with the pile and the claw, and the toy in the claw.

import { clamp } from '../../../kit/numbers.ts'
import type { ClawState } from './ClawState.ts'
import { sunkDepth } from './drop.ts'
import { div, fixed, picture, scale, shift, styleWriter, turn } from './elements.ts'
import type { PileEntry } from './pile.ts'
import { createRig } from './rig.ts'
import { FLOOR_Y } from './stage.ts'

type PictureOf = (toy: string) => string

/**
 * Position, width and layer are set once from the entry. Later frames touch the transform, the
 * visibility and the picture, so a change to `entry.x` or `entry.w` would not show.
 */
function createPileToy(game: ClawState, entry: PileEntry, index: number, pictureOf: PictureOf) {
  let shown = entry.toy
  const element = picture(entry.z <= 1 ? 'cc-toy cc-toy--back' : 'cc-toy', pictureOf(shown))
  Object.assign(element.style, {
    left: `${fixed(entry.x - entry.w / 2)}px`,
    bottom: `${fixed(entry.b)}px`,
    width: `${fixed(entry.w)}px`,
    zIndex: entry.z,
    transform: shift(0, entry.dropFrom),
  })
  const [place, show] = [styleWriter(element, 'transform'), styleWriter(element, 'visibility')]

  function draw() {
    // `bringWithinReach` swaps the `toy` of existing entries in place, and this is where the new
    // picture appears.
    if (shown !== entry.toy) element.src = pictureOf(entry.toy)
    shown = entry.toy
    show(game.taken === index ? 'hidden' : '')
    const soft = game.soft[index]
    if (!soft) return
    const { dx, dy, ey, rot, sq } = soft
    // The shift comes first, so the offsets stay along the screen's axes whatever the rotation.
    // With `sq` at 0.05 the toy is drawn at 0.97 of its width and 1.05 of its height.
    place(`${shift(dx, dy + ey)} ${turn(entry.rot + rot)} ${scale(1 - 0.6 * sq, 1 + sq)}`)
  }
  return { element, draw }
}

/**
 * A second picture for the toy in the claw, while the one in the pile is hidden through
 * `game.taken`. It starts hidden and without a source.
 */
function createCarried(game: ClawState, pictureOf: PictureOf) {
  const element = picture('cc-carried')
  element.hidden = true
  let shown: PileEntry | undefined

  function draw() {
    const toy = game.carriedToy
    // Compares entries, so the source is set when another toy is taken and not in each frame.
    if (toy !== shown) {
      shown = toy
      element.hidden = !toy
      if (toy) element.src = pictureOf(toy.toy)
    }
    if (!toy) return
    const { carry, xrot, stretch, swallow } = game.sim
    // Shrinks to 0.22 of its size as a refusal runs `swallow` up to 1, while the opacity goes to
    // 0.
    const size = 1 - 0.78 * swallow
    // The part inside the tray is cut off from below and the rest darkens. A toy 80 wide that is
    // 20 deep loses its lowest 20 pixels and has a brightness of 0.81, with 0.4 as the floor.
    const sunk = sunkDepth(game)
    Object.assign(element.style, {
      width: `${fixed(toy.w)}px`,
      transform: [
        shift(carry.x - toy.w / 2, carry.y - toy.w / 2),
        turn(game.angle + xrot),
        scale(size * (1 - 0.55 * stretch), size * (1 + stretch)),
      ].join(' '),
      opacity: fixed(1 - swallow),
      clipPath: sunk ? `inset(0 0 ${fixed(sunk)}px 0)` : '',
      filter: sunk ? `brightness(${fixed(Math.max(0.4, 1 - (0.75 * sunk) / toy.w))})` : '',
    })
  }
  return { element, draw }
}

/**
 * The pile is read once, and each toy keeps its index for `game.soft` and `game.taken`, so a new
 * or reordered pile needs a new glass. The carried toy is returned apart and not appended here:
 * the caller has to place it.
 */
export function createGlass(game: ClawState, pictureOf: PictureOf) {
  const [trolley, shadow, rig] = [div('cc-trolley'), div('cc-claw-shadow'), createRig()]
  const toys = game.pile.map((entry, index) => createPileToy(game, entry, index, pictureOf))
  const carried = createCarried(game, pictureOf)
  const element = div(
    'clawcap-glass',
    div('cc-rail'),
    trolley,
    shadow,
    ...toys.map((toy) => toy.element),
    div('cc-pile-shadow'),
    rig.element,
    div('cc-glass-shine'),
  )
  const placeTrolley = styleWriter(trolley, 'transform')
  const [placeShadow, fadeShadow] = [styleWriter(shadow, 'transform'), styleWriter(shadow, 'opacity')]

  function draw() {
    const { sim, carriedToy } = game
    const bottom = carriedToy ? sim.carry.y + carriedToy.w / 2 : sim.y + 58
    // 0 from 210 pixels above the floor, 1 on the floor. A lower edge at y 375 gives 0.5, hence a
    // shadow at scale 1 with opacity 0.25; closer to the floor it gets narrower and darker.
    const nearness = clamp(1 - (FLOOR_Y - bottom) / 210)
    placeTrolley(shift(sim.x - 14))
    placeShadow(`${shift(game.clawTip().x - 45)} ${scale(1.25 - 0.5 * nearness, 1)}`)
    fadeShadow(fixed(0.1 + 0.3 * nearness))
    rig.draw(sim, game.angle)
    for (const toy of toys) toy.draw()
    carried.draw()
  }

  return { element, carried: carried.element, draw }
}
