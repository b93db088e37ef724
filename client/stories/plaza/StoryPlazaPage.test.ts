/*
 * Mounts the plaza page against a fake service and checks what a visitor sees, what is stored on
 * the device and which requests go out. The tests all start with visit, which sets the door's flag
 * and the service's answers before mounting, because the page reads both as it starts. From there
 * they tap by visible text or label and move time on with wait, since the door, the opening book
 * and the toasts run on timers.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { fakeService, offline, refused } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import { readPlazaStoryIds } from '../plazaStoryIds.ts'
import StoryPlazaPage from './StoryPlazaPage.vue'

const GATE = 'rerev_story_gate_v2'
const passage = { id: 'u/1', kind: 'fanfic', title: '半封信' }

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  // A device without WebGL, where the preview shows a book
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null)
})

/**
 * The answers are spread last, so a test names just the routes that should differ from one preset
 * and one passage.
 */
async function visit(answers = {}, hasPassedDoor = true) {
  // The door asks only whether some text is stored, so 'yes' serves as well as the '1' that the
  // page writes itself.
  if (hasPassedDoor) localStorage.setItem(GATE, 'yes')
  const service = fakeService({
    'GET /api/story/presets': { items: [{ id: 'ferry', title: '渡船' }] },
    'GET /api/story/plaza/items': { items: [passage] },
    ...answers,
  })
  const mounted = await mountScreen(StoryPlazaPage, { at: '/story-plaza', route: '/story-plaza' })
  const labelled = (label: string) => mounted.page.get(`button[aria-label="${label}"]`)
  async function read(title: string) {
    await labelled(title).trigger('click')
    await mounted.wait(10)
    await labelled(`翻开《${title}》`).trigger('click')
    await mounted.wait(2000)
  }
  return { ...mounted, service, labelled, read, path: () => mounted.router.currentRoute.value.fullPath }
}

test('the door is passed at 2080 ms, and cannot be skipped while it opens', async () => {
  const { tap, wait, page } = await visit({}, false)
  await tap('轻触门扉，它自己会开')
  await tap('直接进馆')
  await wait(2000)
  // A skip that had worked would have stored the flag 220 ms after the tap.
  expect(localStorage.getItem(GATE)).toBeNull()
  await wait(80)
  expect(localStorage.getItem(GATE)).toBe('1')
  expect(page.text()).toContain('藏书阁 · 四排书架')
})

test('with no answer from the service the seed books are not shown either', async () => {
  const { page } = await visit({
    'GET /api/story/presets': refused(404, {}),
    'GET /api/story/plaza/items': {},
  })
  expect(page.text()).toContain('本地故事服务还没起来')
  // fillShelves adds the seed books even when the service gives nothing, so keeping them out of
  // sight is up to the page.
  expect(page.text()).not.toContain('渡口之后')
})

test('a slide lifts a book and does not open it', async () => {
  const { labelled, page } = await visit()
  await labelled('渡船').trigger('pointerdown', { clientX: 0, clientY: 0 })
  await labelled('渡船').trigger('pointermove', { clientX: 10, clientY: 0 })
  expect(labelled('渡船').element.closest('.is-lifted')).not.toBeNull()
  // A browser can send a click at the end of a slide too, and that click must not open the
  // preview.
  await labelled('渡船').trigger('click')
  expect(page.find('[role="dialog"]').exists()).toBe(false)
})

test.each([
  { reply: { story: { id: 's1' }, warning: '先用本地提纲' }, toast: '先用本地提纲', taken: ['s1'] },
  { reply: {}, toast: '没打开，再试一次', taken: [] },
  { reply: offline, toast: '没打开，再试一次', taken: [] },
  { reply: refused(404, { error: '没有这个剧本' }), toast: '没有这个剧本', taken: [] },
])('a take is sent once and ends in "$toast"', async ({ reply, toast, taken }) => {
  const { read, tap, wait, toasts, service, path } = await visit({ 'POST /api/story/create': reply })
  await read('渡船')
  await tap('带走这个故事')
  await wait(100)
  expect(JSON.stringify(toasts())).toContain(toast)
  await wait(10_000)
  // The long wait gives a repeated request time to show up as a second body.
  expect(service.bodies('POST /api/story/create')).toEqual([{ preset_id: 'ferry' }])
  expect(readPlazaStoryIds()).toEqual(taken)
  expect(path()).toBe(taken.length > 0 ? '/story' : '/story-plaza')
})

test('a passage is handed over only once its text has come', async () => {
  const { read, tap, wait, service, path } = await visit()
  await read('半封信')
  await tap('从这段往下写')
  await wait(100)
  // The text has not been answered yet, so the first tap must leave the reader where they are.
  expect(path()).toBe('/story-plaza')
  service.answer({ 'GET /api/story/plaza/item/*': { item: { content: '见字如面' } } })
  await tap('从这段往下写')
  await wait(100)
  // With nothing stored, the empty string makes JSON.parse throw, which fails the test.
  expect(JSON.parse(sessionStorage.getItem('rerev_fanfic_prefix_v1') ?? '')).toEqual({
    title: '半封信',
    text: '见字如面',
  })
  expect(path()).toBe('/story?mode=fanfic')
})
