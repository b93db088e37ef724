/*
 * Exercises the wizard as a mounted composable against a fake service, from the slug and the draft
 * through import and analysis to saving. Each test sets the service's answers, drives the wizard's
 * state as a screen would and checks the requests sent, the alerts and the route. The save tests
 * turn on one question: whether a request that got no answer made the character after all.
 */
import { expect, test, vi } from 'vitest'
import { deriveSlug } from '../../../contract/characters/slugs.ts'
import { fakeService, heldAnswer, offline, refused } from '../../testing/fakeService.ts'
import { fillStorage } from '../../testing/fullStorage.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { useWizard } from './useWizard.ts'

async function open(answers: Parameters<typeof fakeService>[0] = {}) {
  let uploads = 0
  const alert = vi.fn<(text: string) => void>()
  vi.stubGlobal('alert', alert)
  // The given answers are spread last, so a test can replace a default. Uploads are numbered by a
  // counter, which lets a test tell the texts apart.
  const service = fakeService({
    'POST /api/import/upload': () => ({ status: 'ok', preview: `第${uploads++}份` }),
    'POST /api/import/estimate': { chunks: 2 },
    ...answers,
  })
  const mounted = await mountComposable(useWizard)
  const add = async (count: number) => {
    mounted.state.slots.add(
      'file',
      Array.from({ length: count }, () => new File(['x'], 'a.txt')),
    )
    await mounted.wait(300)
  }
  return { ...mounted, service, alert, add }
}

// Outer spaces vanish, and inner runs of spaces or punctuation, the full-width ones too, become
// one hyphen. A name that leaves nothing falls back to "ex-" and the number passed.
test.each([
  [' Lin  Xia ', 'lin-xia'],
  ['林\u3000夏！', '林-夏'],
  ['🙂', 'ex-7'],
])('the slug of "%s" is %s', (name, slug) => {
  expect(deriveSlug(name, 7)).toBe(slug)
})

test('a draft that the device has no room for is told of, and an avatar alone only once', async () => {
  const { state, wait, toasts } = await open()
  fillStorage(300)
  const told: number[] = []
  async function change(fields: object) {
    Object.assign(state.form, fields)
    await wait(50)
    told.push(toasts().length)
    // Long enough for a toast to go away, so each count covers one change only.
    await wait(10_000)
  }
  await change({ name: '林夏' })
  await change({ avatar: 'x'.repeat(300) })
  await change({ impression: '话很多' })
  fillStorage()
  await change({ impression: '话很多，爱笑' })
  // The name fits. The avatar doesn't, which is told once; the next text fits without it and stays
  // silent. With the storage full even the text is lost, which is told again.
  expect(told).toEqual([0, 1, 0, 1])
})

test('nine files fit, and a removed one no longer shapes the character', async () => {
  const { state, add, alert } = await open()
  await add(12)
  expect(alert.mock.calls).toEqual([['文件已满（最多 9 个）']])
  for (let index = 2; index < 9; index++) state.slots.remove('file', index)
  state.slots.move('file', 0, 1)
  // Of twelve files nine are placed, and seven of those are removed again. The move swaps the last
  // two on the screen, yet the text keeps the order of arrival.
  expect(state.slots.combinedText.value).toBe('第0份\n\n---\n\n第1份')
})

test('the bar never moves back, and leaving ends the run without an alert', async () => {
  // Polls fall at about 0, 1.5 and 3 seconds. The second would step back to 20 percent, so 30
  // stays; the third would reach 100 and stops at 95. The analysis itself is never answered, which
  // keeps the run open until the unmount.
  const steps = [3, 2, 10]
  const { state, add, wait, screen, service, alert } = await open({
    'POST /api/import/analyze': heldAnswer().answer,
    'GET /api/import/progress/:slug': () => ({ total: 10, current: steps.shift(), phase: 'SEGMENT_1' }),
  })
  await add(1)
  void state.analyse()
  await wait(2000)
  expect(state.analysis).toMatchObject({ percent: 30, stage: 1, chunks: 2 })
  await wait(1500)
  expect(state.analysis.percent).toBe(95)
  screen.unmount()
  await wait(5000)
  expect(service.sent('GET /api/import/progress/:slug')).toHaveLength(3)
  expect(alert).not.toHaveBeenCalled()
})

test('whoever goes back to correct the age keeps the analysis, a new name needs another', async () => {
  const { state, add, wait, service } = await open({
    'POST /api/import/analyze': { data: { memory: '旧事' } },
  })
  await add(1)
  state.goOn()
  await wait(3000)
  expect(state.step.value).toBe(4)
  state.step.value = 1
  state.form.age = 25
  state.goOn()
  // No wait is needed: the age isn't part of what the analysis was made of, so goOn moves to step
  // 4 at once. The name is part of it, hence the second request below.
  expect(state.step.value).toBe(4)
  state.form.name = '夏'
  state.goOn()
  await wait(3000)
  expect([state.step.value, service.sent('POST /api/import/analyze').length]).toEqual([4, 2])
})

test('a second person of the same name gets a free slug, and keeps it when the save is repeated', async () => {
  const { state, service, router } = await open({
    'GET /api/skills': [{ slug: 'xia' }],
    'POST /api/skills': offline,
  })
  state.form.name = 'Xia'
  await state.saveCreatedSkill()
  expect(localStorage.getItem('mi-rel-create-form')).toContain('Xia')
  // The list now holds xia-2 as if the first request had worked. A newly derived slug would skip
  // it and make a second character; the repeated save must reuse the one it sent.
  service.answer({ 'GET /api/skills': [{ slug: 'xia' }, { slug: 'xia-2' }], 'POST /api/skills': {} })
  await state.saveCreatedSkill()
  expect(service.bodies('POST /api/skills')).toMatchObject([{ slug: 'xia-2' }, { slug: 'xia-2' }])
  expect(router.currentRoute.value.path).toBe('/chat/xia-2')
  expect(localStorage.getItem('mi-rel-create-form')).toBeNull()
})

test('a character that is made anew gets a slug of its own, since another device may still show the old one', async () => {
  // The list of skills doesn't show xia, so only the question about deleted characters rules it
  // out. The answer names xia just when it alone is asked about, so xia-2 passes.
  const { state, service } = await open({
    'GET /api/skills': [{ slug: 'other' }],
    'POST /api/agent/profile/deleted': ({ body }: { body: unknown }) => ({
      ended: JSON.stringify(body) === '{"ids":["xia"]}' ? ['xia'] : [],
    }),
    'POST /api/skills': {},
  })
  state.form.name = 'Xia'
  await state.saveCreatedSkill()
  expect(service.bodies('POST /api/skills')).toMatchObject([{ slug: 'xia-2' }])
})

test('what is corrected after a save whose answer was lost reaches the character that it made', async () => {
  const { state, service, router } = await open({ 'GET /api/skills': [], 'POST /api/skills': offline })
  Object.assign(state.form, { name: 'Xia', age: 25 })
  await state.saveCreatedSkill()
  // The refusal with 409 stands for a slug that the lost request has already taken. The correction
  // then goes out as an update that holds only the changed field, the age of 31.
  service.answer({ 'POST /api/skills': refused(409, {}), 'PUT /api/skills/xia': { success: true } })
  state.form.age = 31
  await state.saveCreatedSkill()
  expect(service.bodies('PUT /api/skills/xia')).toEqual([{ age: 31 }])
  expect(router.currentRoute.value.path).toBe('/chat/xia')
})

test('a character that was made although no answer came is opened at once', async () => {
  // Empty when the slug is chosen, so xia is free. The request adds it and then fails as if
  // offline; the list, asked again, shows that the character exists, and a single save is enough.
  const made: object[] = []
  const { state, router } = await open({
    'GET /api/skills': () => made,
    'POST /api/skills': () => {
      made.push({ slug: 'xia' })
      return offline()
    },
  })
  state.form.name = 'Xia'
  await state.saveCreatedSkill()
  expect(router.currentRoute.value.path).toBe('/chat/xia')
})
