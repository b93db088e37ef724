// Where the camera stands: before the closed or open book, close to the left page, or square on it for the form.
import { Box3, PerspectiveCamera, Vector3 } from 'three'
import type { PageRect } from './messages.ts'
import { type BookModel, PAGE_LENGTH, PAGE_WIDTH } from './model.ts'
import type { PlazaBookQuery } from './query.ts'

const FIELD_OF_VIEW = 30
/**
 * Half the picture's height at distance 1, about 0.268. Something 1.2 high therefore fills the
 * height at 0.6 / 0.268, or about 2.24.
 */
const HALF_TAN = Math.tan((FIELD_OF_VIEW / 2) * (Math.PI / 180))

/**
 * Normalises the given vector in place, so callers pass a fresh one or a clone. With unit length,
 * the distance in `standAt` is the true distance to the target.
 */
const view = (direction: Vector3, target: Vector3) => ({ direction: direction.normalize(), target })
const closedView = view(new Vector3(-0.24, 0.16, 1), new Vector3(0.484, -0.045, 0.01))
const openView = view(new Vector3(-0.05, 0.115, 1), new Vector3(0, -0.052, 0.006))
const nearView = view(new Vector3(-0.02, 0.02, 1), new Vector3(-0.476, 0, 0.004))

export function bookCamera(book: BookModel, query: Pick<PlazaBookQuery, 'edit' | 'cam' | 'look'>) {
  const camera = new PerspectiveCamera(FIELD_OF_VIEW, 1, 0.05, 80)
  // `editView` holds this same vector as its target, so measuring the page's centre into it also
  // moves the view.
  const editCenter = new Vector3(-0.469, 0.659, 0.006)
  const editView = view(new Vector3(0, 0, 1), editCenter)
  // Starting values, used until `computeFits` has measured the book.
  let distClosed = 4
  let distOpen = 6
  let nearDist = 2.8
  let editDist = 2.4

  function standAt({ direction, target }: typeof openView, distance: number) {
    camera.position.copy(target).addScaledVector(direction, distance)
    camera.lookAt(target)
    // Projection relies on the camera's inverse matrix, which this refreshes; without it
    // `projected` would measure from the previous position.
    camera.updateMatrixWorld()
  }

  /** The box around a box's corners as the camera sees them, in normalised device coordinates. */
  function projected({ min, max }: Box3) {
    const corners = [min.x, max.x].flatMap((x) =>
      [min.y, max.y].flatMap((y) => [min.z, max.z].map((z) => new Vector3(x, y, z).project(camera))),
    )
    return new Box3().setFromPoints(corners)
  }

  /** The distance at which a box just fits the picture. */
  function projectOut(box: Box3, from: typeof openView) {
    let distance = 4
    // Under perspective the near parts of a box grow faster than the far ones, so one correction
    // isn't exact and is repeated. A box that reaches 0.475 of the half height at distance 4 is
    // next tried at 4 * 0.475 / 0.95 = 2.
    for (let round = 0; round < 3; round++) {
      standAt(from, distance)
      const { min, max } = projected(box)
      distance *= Math.max(Math.max(-min.x, max.x) / 0.995, Math.max(-min.y, max.y) / 0.95)
    }
    return distance
  }

  function bookBoxAt(opening: number) {
    book.pose(opening)
    // The precise mode measures the vertices themselves, since boxes around turned parts would
    // come out too large.
    return new Box3().setFromObject(book.parts.root, true)
  }

  const leftPageBox = () => new Box3().setFromObject(book.parts.pageL)

  function computeEditFraming() {
    const box = leftPageBox()
    const { x, y } = box.getSize(new Vector3())
    box.getCenter(editCenter)
    const byWidth = Math.max(0.9, x) / 2 / (HALF_TAN * camera.aspect) / 0.92
    // The greater distance wins, so the page takes at most 92% of the width and 84% of the height.
    // At a height of 1.2 the second term is about 2.67.
    editDist = Math.max(byWidth, Math.max(1.2, y) / 2 / HALF_TAN / 0.84, 1.2)
  }

  /** Measures the book closed and open, and leaves it at `opening`. */
  function computeFits(aspect: number, opening: number) {
    camera.aspect = aspect
    // A new aspect has no effect on projection until this call, so it must precede the measuring.
    camera.updateProjectionMatrix()
    distClosed = projectOut(bookBoxAt(0), closedView)
    distOpen = projectOut(bookBoxAt(1), openView)
    nearDist = 1.1 * Math.max(PAGE_LENGTH / 2 / HALF_TAN, PAGE_WIDTH / 2 / (HALF_TAN * aspect))
    // Relies on the open pose that the measurement for `distOpen` has just left behind.
    if (query.edit) computeEditFraming()
    book.pose(opening)
  }

  // The form's view overrides everything, then a fixed camera from the query; only without both do
  // opening and nearness count.
  function placeCamera(opening: number, nearness: number) {
    if (query.edit) return standAt(editView, editDist)
    if (query.cam) {
      camera.position.set(...query.cam)
      return camera.lookAt(...query.look)
    }
    const k = Math.min(1, nearness)
    // `lerp` changes its vector, so without the clones the shared views would drift with every
    // frame.
    const direction = closedView.direction.clone().lerp(openView.direction, opening).normalize()
    const target = closedView.target.clone().lerp(openView.target, opening)
    const distance = distClosed * (1 - opening) + distOpen * opening
    // Fully open and near, the factor leaves exactly `nearDist`. With 6 and 2.8, a nearness of 0.5
    // gives 6 * (1 - 0.5 * 0.533) = 4.4. The direction goes only 85% of the way, which keeps a
    // little of the slant.
    standAt(
      view(direction.lerp(nearView.direction, 0.85 * k), target.lerp(nearView.target, k)),
      distance * (1 - k * (1 - nearDist / distOpen)),
    )
  }

  /** Where the left page lies in a window of this size, in edit mode. */
  function leftPageRect(width: number, height: number): PageRect {
    standAt(editView, editDist)
    const { min, max } = projected(leftPageBox())
    // Device coordinates run from -1 to 1 with y upwards, while window y runs downwards, so the
    // top edge comes from `max.y`. An x of -0.5 in a window 400 wide becomes 100.
    return {
      x: (min.x * 0.5 + 0.5) * width,
      y: (-max.y * 0.5 + 0.5) * height,
      w: ((max.x - min.x) / 2) * width,
      h: ((max.y - min.y) / 2) * height,
    }
  }

  return { camera, computeFits, placeCamera, leftPageRect }
}
