/*
 * Checks what the model settings send to a fake service when the first read failed, when another
 * device has changed the settings meanwhile, and when a save got no answer. The recorded bodies of
 * `SAVE` are the evidence.
 */
import { expect, test, vi } from 'vitest'
import type { AppSettings } from '../../../contract/account/settings.ts'
import { fakeService, offline, refused } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { newModelEntry } from './models.ts'
import { useModelSettings } from './useModelSettings.ts'

const entry = (id: string, name: string) => ({ ...newModelEntry(), id, name })
const stored: AppSettings = {
  models: [entry('a', '甲'), entry('b', '乙')],
  active_model_id: 'a',
  vision_model: { model_id: 'v', api_key: 'k', base_url: 'https://v.test' },
}
const SAVE = 'POST /api/settings'

test('models that could not be read are never saved over', async () => {
  vi.stubGlobal('alert', () => {})
  const service = fakeService({ 'GET /api/settings': refused(500, {}), [SAVE]: { success: true } })
  const { state, wait } = await mountComposable(useModelSettings)
  void state.load()
  // The load has to give up within this wait, because the service answers properly from the next
  // line on.
  await wait(20_000)
  service.answer({ 'GET /api/settings': stored })
  state.addModel()
  // No load has succeeded, so each of the three saves returns before it sends anything.
  await Promise.all([state.saveModels(), state.saveVision(), state.saveImage()])
  expect([state.draft.hasFailed, service.bodies(SAVE)]).toEqual([true, []])
})

test('a save keeps what another device has changed since the page was opened', async () => {
  const service = fakeService({ 'GET /api/settings': stored, [SAVE]: { success: true } })
  const { state } = await mountComposable(useModelSettings)
  await state.load()
  const elsewhere = {
    ...stored,
    active_model_id: 'b',
    models: [entry('a', '甲'), entry('b', '别处改的'), entry('c', '丙')],
    vision_model: { ...stored.vision_model, model_id: 'newer' },
  }
  // From here on the service holds `elsewhere` while the page still shows `stored`.
  service.answer({ 'GET /api/settings': elsewhere })
  const [first] = state.draft.models
  if (first) first.name = '新甲'
  await state.saveModels()
  state.draft.vision.base_url = 'https://w.test'
  await state.saveVision()
  // In the first body only "新甲" comes from this page; the new name of b, the added c and the
  // active id "b" come from the other device. In the second only the address was edited, so the
  // model id "newer" survives.
  expect(service.bodies(SAVE)).toEqual([
    { ...elsewhere, models: [entry('a', '新甲'), entry('b', '别处改的'), entry('c', '丙')] },
    { ...elsewhere, vision_model: { model_id: 'newer', api_key: 'k', base_url: 'https://w.test' } },
  ])
})

test('a key that is taken out after a save without an answer is taken out of the service, too', async () => {
  vi.stubGlobal('alert', () => {})
  const service = fakeService({ 'GET /api/settings': stored, [SAVE]: offline })
  const { state, wait } = await mountComposable(useModelSettings)
  await state.load()
  state.draft.vision.api_key = 'secret'
  void state.saveVision()
  await wait(60_000)
  const vision = { ...stored.vision_model, api_key: 'secret' }
  service.answer({ 'GET /api/settings': { ...stored, vision_model: vision }, [SAVE]: { success: true } })
  // "k" is the value first read. Compared with that alone it would be no change, and "secret"
  // would stay in the service.
  state.draft.vision.api_key = 'k'
  await state.saveVision()
  expect(service.bodies(SAVE).at(-1)).toEqual(stored)
})
