// The book: its parts, its materials and its pose.
import { Group, Mesh, MeshStandardMaterial, type Object3D, PlaneGeometry, type Texture } from 'three'
import { blockGroup, pageSurf, plateGeo, spineMesh, withShadows } from './geometry.ts'
import { spineFlattening } from './motion.ts'
import { paintCover, paintLeftPage, paintPageEdge, paintRightPage } from './pages.ts'
import type { BookMode, StoryTexts } from './query.ts'

export const PAGE_WIDTH = 0.938
export const PAGE_LENGTH = 1.318

/**
 * Looked up by the book's mode each time the textures are applied, so each `BookMode` needs an
 * entry.
 */
const bindings = {
  story: { cloth: 0x3b3e44, roughness: 0.9, spine: 0x17191c },
  blank: { cloth: 0xd6cfc0, roughness: 0.94, spine: 0xc9c1b0 },
}

/**
 * Hands back the part it was given, so parts can be placed while a group is being put together.
 */
function placed<Part extends Object3D>(part: Part, x: number, y: number) {
  part.position.set(x, y, 0)
  return part
}

export type BookModel = ReturnType<typeof buildBook>

export function buildBook(canvasTex: (canvas: HTMLCanvasElement) => Texture) {
  const cloth = new MeshStandardMaterial()
  const paper = new MeshStandardMaterial({ color: 0xdfdbd0, roughness: 0.97 })
  const edge = new MeshStandardMaterial({ roughness: 0.95, map: canvasTex(paintPageEdge()) })
  const rightPage = new MeshStandardMaterial({ roughness: 0.9 })
  // Cloned before either has a map, so the two pages share their look but each gets its own
  // painting.
  const leftPage = rightPage.clone()
  const art = new MeshStandardMaterial({ roughness: 0.64, metalness: 0.02 })
  const spineCloth = new MeshStandardMaterial({ roughness: 0.92 })

  // Half the width of 0.968 is 0.484, which puts the inner edge of the board on the hinge line x =
  // 0. The blocks do the same with 0.952 and 0.476.
  const board = (y: number) =>
    placed(withShadows(new Mesh(plateGeo(0.968, 1.386, 0.022, 0.004, 0.008), cloth)), 0.484, y)
  const block = (y: number) => placed(blockGroup(0.952, PAGE_LENGTH, 0.126, paper, edge), 0.476, y)
  const artFace = new PlaneGeometry(0.958, 1.374).rotateX(-Math.PI / 2)

  const blockL = block(0.063)
  const blockR = block(-0.067)
  const coverBack = board(-0.141)
  const coverF = board(0.137)
  // The front board ends at 0.137 + 0.011 = 0.148, so the picture floats 0.0007 above it and the
  // two surfaces don't flicker through each other.
  const coverArt = placed(withShadows(new Mesh(artFace, art), false), 0.484, 0.1487)
  // Built as it lies in the open spread, then folded over onto the right half
  const pageL = withShadows(new Mesh(pageSurf(PAGE_WIDTH, PAGE_LENGTH, -1).rotateZ(Math.PI), leftPage), false)
  const pageR = withShadows(new Mesh(pageSurf(PAGE_WIDTH, PAGE_LENGTH, 1), rightPage), false)
  const spine = spineMesh(spineCloth)
  // The right block reaches up to -0.067 + 0.063 = -0.004. With the hinge at that height, the two
  // halves meet without a gap when closed and lie level when open.
  const leftPivot = placed(new Group().add(blockL, coverF, coverArt, pageL), 0, -0.004)
  const bookRoot = new Group().add(coverBack, blockR, pageR, leftPivot, spine)
  const stand = new Group().add(bookRoot)

  function applyTextures(
    mode: BookMode,
    picture: HTMLImageElement | undefined,
    story: StoryTexts,
    isEditing: boolean,
  ) {
    const isBlank = mode === 'blank'
    const paintings = [
      [leftPage, paintLeftPage(story, isBlank, isEditing)],
      [rightPage, paintRightPage(picture, story, isBlank)],
      [art, paintCover(picture, story, isBlank)],
    ] as const
    for (const [material, canvas] of paintings) {
      // Three.js doesn't free a texture on the graphics card when its last reference goes, so each
      // change of mode would leak three. On the first call there is no map yet.
      material.map?.dispose()
      material.map = canvasTex(canvas)
      // Going from no map to a map changes the shader, which is rebuilt only on request.
      material.needsUpdate = true
    }
    cloth.color.set(bindings[mode].cloth)
    cloth.roughness = bindings[mode].roughness
    spineCloth.color.set(bindings[mode].spine)
  }

  return {
    stand,
    leftPivot,
    parts: { blockL, blockR, coverF, coverArt, pageL, pageR, spine, root: bookRoot },
    applyTextures,
    standUp(yaw: number, tilt: number) {
      stand.rotation.y = yaw
      // The book is built lying down with its cover facing up. A quarter turn makes the cover face
      // the viewer, and `tilt` takes a little of that back, so the cover looks slightly upwards.
      bookRoot.rotation.x = Math.PI / 2 - tilt
    },
    pose(opening: number) {
      // At 0 the left half lies folded on the right one, at 0.5 it stands at 90°, and at 1 it has
      // swung over to the left.
      leftPivot.rotation.z = Math.PI * opening
      spine.apply(spineFlattening(opening))
      stand.updateMatrixWorld(true)
    },
  }
}
