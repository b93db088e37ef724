// The room around the book: renderer, lights and backdrop.
import {
  ACESFilmicToneMapping,
  CanvasTexture,
  DirectionalLight,
  HemisphereLight,
  LinearFilter,
  LinearMipmapLinearFilter,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  PCFShadowMap,
  PlaneGeometry,
  Scene,
  SRGBColorSpace,
  type Texture,
  WebGLRenderer,
} from 'three'
import { fillWith, texCanvas } from './painting.ts'
import type { Point } from './query.ts'

/** The renderer counts light in physical units, in which it takes π to show a white surface as white. */
const FULL_LIGHT = Math.PI

/**
 * Takes the intensity as a share of full light: 1.56 becomes about 4.9. The light aims at the
 * origin, where the book stands, because its target is left at the default.
 */
function directional(colour: number, intensity: number, position: Point) {
  const light = new DirectionalLight(colour, intensity * FULL_LIGHT)
  light.position.set(...position)
  return light
}

function keyLight() {
  const light = directional(0xfff4e6, 1.56, [-2.1, 3.4, 3.4])
  // The one light here that casts shadows; each further one would need another pass over the
  // scene.
  light.castShadow = true
  light.shadow.mapSize.set(2048, 2048)
  // The two biases keep surfaces from casting specks of shadow on themselves. Larger values would
  // detach the shadows from thin parts such as the boards.
  Object.assign(light.shadow, { bias: -0.0006, normalBias: 0.02, radius: 3.2 })
  // Shadows exist only inside this box. It is 4.8 wide, so each of the 2048 texels covers about
  // 0.0023 units; a wider box would make the shadows coarser.
  Object.assign(light.shadow.camera, { left: -2.4, right: 2.4, top: 2.4, bottom: -2.4, near: 0.4, far: 14 })
  return light
}

function buildBackdrop(canvasTex: (canvas: HTMLCanvasElement) => Texture) {
  const glow = texCanvas(1024, 1024, 1)
  fillWith(
    glow,
    glow.createRadialGradient(512, 470, 30, 512, 512, 640),
    [0, 0, 1024, 1024],
    [
      [0, 'rgb(74, 75, 78)'],
      [0.42, 'rgba(36, 37, 40, 0.8)'],
      [0.8, 'rgba(14, 15, 16, 0)'],
    ],
  )
  // Fades out entirely at 256, half the canvas, so the square edge of the plane can't be seen.
  const shade = texCanvas(512, 512, 1)
  fillWith(
    shade,
    shade.createRadialGradient(256, 256, 0, 256, 256, 256),
    [0, 0, 512, 512],
    [
      [0, 'rgba(0, 0, 0, 0.55)'],
      [0.55, 'rgba(0, 0, 0, 0.22)'],
      [1, 'rgba(0, 0, 0, 0)'],
    ],
  )
  // Without depth writing these planes never hide what is drawn after them, while the depth test
  // still lets the book cover them.
  const seeThrough = { transparent: true, depthWrite: false }
  const wall = new Mesh(
    new PlaneGeometry(9.2, 9.2),
    new MeshStandardMaterial({ ...seeThrough, map: canvasTex(glow.canvas), roughness: 1 }),
  )
  // Unlit, so the dark patch behind the book is the same whatever the lights do. The wall does
  // respond to them.
  const halo = new Mesh(
    new PlaneGeometry(3.1, 3.1),
    new MeshBasicMaterial({ ...seeThrough, map: canvasTex(shade.canvas), opacity: 0.9 }),
  )
  wall.position.z = -2.6
  halo.position.set(0, -0.02, -0.42)
  return [wall, halo]
}

/** Throws on a device without WebGL. */
export function buildScene(canvas: HTMLCanvasElement) {
  const renderer = new WebGLRenderer({
    canvas,
    antialias: true,
    alpha: true,
    powerPreference: 'high-performance',
  })
  // The work grows with the square of the ratio, hence the limit.
  renderer.setPixelRatio(Math.min(4, window.devicePixelRatio || 1))
  renderer.shadowMap.enabled = true
  renderer.shadowMap.type = PCFShadowMap
  renderer.toneMapping = ACESFilmicToneMapping
  renderer.toneMappingExposure = 1

  // Made here because the anisotropy depends on the renderer. Canvas colours are sRGB and would
  // look washed out if not marked so. Mipmaps and anisotropy keep the print legible on a page seen
  // at a slant.
  const canvasTex = (painted: HTMLCanvasElement) =>
    Object.assign(new CanvasTexture(painted), {
      colorSpace: SRGBColorSpace,
      anisotropy: renderer.capabilities.getMaxAnisotropy(),
      minFilter: LinearMipmapLinearFilter,
      magFilter: LinearFilter,
    })

  const key = keyLight()
  const scene = new Scene().add(
    new HemisphereLight(0xb9bcc0, 0x101113, 0.4 * FULL_LIGHT),
    key,
    directional(0xaeb8c2, 0.3, [3.4, 1.2, 2.6]),
    directional(0xe8e2d6, 0.3, [0.6, 2.6, -3.6]),
    ...buildBackdrop(canvasTex),
  )

  /** A browser keeps few WebGL contexts, and frees that of a removed frame only some time later. */
  function dispose() {
    // Reaches whatever has been added to the scene, the book included. Materials shared by several
    // meshes are disposed of more than once, which does no harm.
    scene.traverse((part) => {
      if (!(part instanceof Mesh)) return
      const { geometry, material } = part as Mesh<PlaneGeometry, MeshBasicMaterial>
      geometry.dispose()
      material.map?.dispose()
      material.dispose()
    })
    // Lights aren't meshes, so the traversal passes this one by; its shadow map has to be freed
    // separately.
    key.dispose()
    renderer.dispose()
    renderer.forceContextLoss()
  }

  return { renderer, scene, canvasTex, dispose }
}
