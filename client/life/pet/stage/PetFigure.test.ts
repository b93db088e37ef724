/*
 * Mounts the pet figure once for each kind of pet and checks which picture, clip or sprite frame
 * it shows, with the service faked. Most tests refuse the pictures with a 404, so that an address
 * falls back to its readable local path instead of a blob.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fakeService, refused } from '../../../testing/fakeService.ts'
import { mountScreen } from '../../../testing/mountScreen.ts'
import type { PetKind } from '../petCore.ts'
import { DSH_PET_ACTIONS, loadPetState, nextGif, petState } from '../petState.ts'
import PetFigure from './PetFigure.vue'
import { petAssetUrl } from './petAssets.ts'

const show = (id: string, type: PetKind['type']) =>
  mountScreen(PetFigure, { props: { pet: { id, name: id, type, desc: '', tier: 'base' } } })

// The pet's state is shared by the whole module, so a picture number set in one test would
// otherwise reach the next.
afterEach(() => {
  localStorage.clear()
  loadPetState()
})

test('a remote asset is fetched once, a missing one falls back to its path, a built-in one is never fetched', async () => {
  const fetched = vi.fn<() => Response>(() => new Response('GIF89a'))
  fakeService({ 'GET */pets/*': refused(404), 'GET */pets/far/a.gif': fetched })
  // Leading slashes are stripped before the lookup, so both spellings share one pending request.
  const [first, second] = await Promise.all([petAssetUrl('/pets/far/a.gif'), petAssetUrl('//pets/far/a.gif')])
  expect(first).toMatch(/^blob:/)
  expect(second).toBe(first)
  expect(fetched).toHaveBeenCalledOnce()
  expect(await petAssetUrl('/pets/far/gone.gif')).toBe('/pets/far/gone.gif')

  // From here any request would be answered and counted, so an unchanged count proves that the
  // built-in picture was not asked for.
  fakeService({ 'GET *': fetched })
  expect(await petAssetUrl('/pets/mo/idle.webp')).toBe('/pets/mo/idle.webp')
  expect(fetched).toHaveBeenCalledOnce()
})

test('a picture pet follows its picture number, round the set of seven', async () => {
  fakeService({ 'GET */pets/*': refused(404) })
  // The index counts from 0 and the files from 01: index 6 is 07.gif, and the next one wraps to
  // index 0.
  petState.gifIndex = 6
  const { screen, wait } = await show('radozuda', 'gif')
  expect(screen.get('img').attributes('src')).toBe('/pets/radozuda/07.gif')
  nextGif()
  await wait(200)
  expect(screen.get('img').attributes('src')).toBe('/pets/radozuda/01.gif')
})

test('a video pet loops one of its idle clips without sound', async () => {
  fakeService({ 'GET */pets/*': refused(404) })
  const { element } = (await show('dsh-pet', 'video')).screen.get('video')
  const clips = DSH_PET_ACTIONS.idle.map((clip) => `/pets/dsh-pet/${encodeURIComponent(clip)}.webm`)
  // The clip is picked at random, so any of the idle ones will do.
  expect(clips).toContain(element.getAttribute('src'))
  expect(element).toMatchObject({ muted: true, loop: true, autoplay: true })
})

test('a sprite pet steps through the six frames of its first row, restarts on a reload and stops when closed', async () => {
  fakeService({ 'GET */pets/*': refused(404) })
  const columns: number[] = []
  // Frames are 192 pixels wide in the sheet, so the left edge divided by 192 gives the column.
  const context = { clearRect() {}, drawImage: (_sheet: unknown, left: number) => columns.push(left / 192) }
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(context as never)
  vi.stubGlobal(
    'Image',
    class {
      onload?: () => void
      set src(_address: string) {
        // Reports the load in a later task, so a handler set after the address still hears it.
        setTimeout(() => this.onload?.())
      }
    },
  )
  const { screen, wait } = await show('neko', 'sprite2d')
  await wait(3900)
  // Each frame shows for 600 ms, so draws start near 0, 600 and so on to 3600: seven in 3900 ms,
  // the last one back at column 0.
  expect(columns.splice(0)).toEqual([0, 1, 2, 3, 4, 5, 0])

  await screen.setProps({ sheetLoads: 1 })
  await wait(900)
  expect(columns.splice(0)).toEqual([0, 1])

  screen.unmount()
  await wait(2000)
  expect(columns).toEqual([])
})
