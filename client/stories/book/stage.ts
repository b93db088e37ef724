// The book on the page's canvas. It is drawn only when something has changed.
import { Box3, Raycaster, Vector2 } from 'three'
import { bookCamera } from './camera.ts'
import { buildBook } from './model.ts'
import type { BookMotion } from './motion.ts'
import type { PlazaBookQuery } from './query.ts'
import { buildScene } from './scene.ts'

export type BookStage = ReturnType<typeof buildStage>

/** Throws on a device without WebGL. */
export function buildStage(canvas: HTMLCanvasElement, query: PlazaBookQuery, state: BookMotion) {
  const { renderer, scene, canvasTex, dispose } = buildScene(canvas)
  const book = buildBook(canvasTex)
  const { camera, computeFits, placeCamera, leftPageRect } = bookCamera(book, query)
  scene.add(book.stand)
  // An edited book stands square to the front, whatever `yaw` and `tilt` say, so that the left
  // page isn't slanted beneath the host's form.
  if (query.edit) book.standUp(0, 0)
  else book.standUp(query.yaw, query.tilt)

  const size = new Vector2()
  function resize() {
    const { clientWidth: width, clientHeight: height } = canvas
    // A hidden canvas measures 0 and would give no usable proportion. An unchanged size is skipped
    // because setting it clears the canvas.
    if (!width || !height || (width === size.x && height === size.y)) return
    size.set(width, height)
    // `false` leaves the CSS size alone. Otherwise fixed pixels would be written into the canvas's
    // style, and it would stop following the layout.
    renderer.setSize(width, height, false)
    computeFits(width / height, state.p)
  }
  resize()

  return {
    dispose,
    applyTextures: book.applyTextures,
    draw(isNear: boolean) {
      resize()
      // The book takes its pose before the camera is placed, and both before rendering.
      book.pose(state.p)
      placeCamera(state.camP, isNear ? state.p : 0)
      renderer.render(scene, camera)
    },
    leftPageRect() {
      // A resize event can come before the next drawing, so the fit is brought up to date first.
      resize()
      return leftPageRect(window.innerWidth, window.innerHeight)
    },
    isBookAt({ clientX, clientY }: PointerEvent) {
      const { left, top, width, height } = canvas.getBoundingClientRect()
      const ray = new Raycaster()
      // The ray wants -1 to 1 with y upwards. On a canvas of 800 by 600 at the window's corner, a
      // tap at (600, 150) becomes (0.5, 0.5).
      ray.setFromCamera(
        new Vector2(((clientX - left) / width) * 2 - 1, 1 - ((clientY - top) / height) * 2),
        camera,
      )
      return ray.intersectObject(book.parts.root).length > 0
    },
    describeParts() {
      const boxes = Object.entries(book.parts).map(([name, part]) => {
        // `true` measures the actual vertices; boxes of turned parts would come out too large.
        const { min, max } = new Box3().setFromObject(part, true)
        return `${name}: ${[...min, ...max].map((bound) => bound.toFixed(3)).join(' ')}`
      })
      return [...boxes, `leftRot: ${book.leftPivot.rotation.z.toFixed(3)} p=${state.p.toFixed(2)}`].join('\n')
    },
  }
}
