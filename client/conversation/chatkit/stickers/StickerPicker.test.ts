/*
 * Mounts the sticker picker over a fake service and drives it by taps, touches and file choices.
 * The tests cover which tabs and names appear, which taps count as picks, and what the list shows
 * when an upload or a deletion gets no answer. Each test opens its own picker, and the last one
 * changes the service's answers midway.
 */
import { expect, test, vi } from 'vitest'
import { setConsentOpener } from '../../../shell/compliance/consentLog.ts'
import { fakeService, offline } from '../../../testing/fakeService.ts'
import { mountScreen } from '../../../testing/mountScreen.ts'
import StickerPicker from './StickerPicker.vue'

/**
 * Two of the three packs must stay without a tab: 小黄脸 because of its id, 服务器图库 because of its
 * name. Of the user's own stickers one is pending, and the other has only a `desc` for its name.
 */
function openPicker() {
  const service = fakeService({
    '*': { success: true },
    'GET /api/market/packs': {
      items: [
        { id: 'pack_builtin_yellow', name: '小黄脸' },
        { id: 'server', name: '服务器图库' },
        { id: 'cats', name: '猫' },
      ],
    },
    'GET /api/market/packs/:id': { pack: { stickers: [{ id: 'c1' }] } },
    'GET /api/stickers/catalog': {
      stickers: [
        { id: 'new', label: '新的', status: 'pending' },
        { id: 'old', desc: '旧的' },
      ],
    },
  })
  return mountScreen(StickerPicker).then((mounted) => ({ ...mounted, service }))
}

test('hidden packs get no tab, and a nameless sticker is picked under the name of its pack', async () => {
  const { screen, tap, service } = await openPicker()
  expect(screen.findAll('[role="tab"]').map((tab) => tab.text())).toEqual([
    '我的',
    '🕐 最近',
    '😊 Emoji',
    '猫',
  ])
  await tap('猫')
  await screen.find('.cell').trigger('click')
  await tap('我的')
  expect(screen.emitted('select')).toMatchObject([
    [{ name: '猫', url: '/api/market/stickers/download/cats/c1', builtin: false }],
  ])
  // The use is noted with the two ids alone.
  expect(service.bodies('POST /api/market/recent')).toEqual([{ packId: 'cats', stickerId: 'c1' }])
})

test('neither a pending sticker nor the tap that ends a long press is a pick', async () => {
  const { screen, tap, wait, toasts, service } = await openPicker()
  await tap('我的')
  await tap('新的')
  expect(toasts()).toEqual(['这张还在识别中，稍等一下'])
  // Holding for 500 ms marks the sticker, so the tap that follows is swallowed, and 删除 then
  // applies to the marked one.
  await screen.find('[aria-label="旧的"]').trigger('touchstart')
  await wait(500)
  await tap('旧的')
  expect(screen.emitted('select')).toBeUndefined()
  await tap('删除')
  expect(service.sent('DELETE /api/stickers/old')).toHaveLength(1)
  expect(screen.findAll('.cell')).toHaveLength(1)
})

test('stickers that were uploaded or deleted without an answer are shown as the service has them', async () => {
  vi.stubGlobal('createImageBitmap', async () => ({ width: 1, height: 1, close() {} }))
  vi.spyOn(HTMLCanvasElement.prototype, 'toBlob').mockImplementation((take) => take(new Blob(['x'])))
  // Without this consent the upload would end before any request.
  setConsentOpener(async (itemKey) => ({ ok: true, checked: true, itemKey }))
  const { page, screen, tap, wait, toasts, service } = await openPicker()
  await tap('我的')
  const choose = async () => {
    const chooser = page.get('input[type="file"]')
    // A script can't put a plain array into `files`, so the property is redefined. It is
    // configurable because `choose` runs twice.
    Object.defineProperty(chooser.element, 'files', { value: [new File(['x'], 'a.png')], configurable: true })
    await chooser.trigger('change')
    await wait(4000)
  }
  service.answer({ 'POST /api/stickers/upload': offline, 'DELETE /api/stickers/:id': offline })
  await choose()
  // The catalogue still holds just `new` and `old`, so nothing shows that the upload arrived.
  expect(toasts()).toEqual(['上传失败: 网络错误'])

  const stickers = ['new', 'old', 'sent'].map((id) => ({ id, label: id }))
  // Now `sent` is in the catalogue and wasn't in the list before, which counts as a successful
  // upload.
  service.answer({ 'GET /api/stickers/catalog': { stickers } })
  await choose()
  expect(toasts()).toEqual([])
  expect(screen.findAll('.cell')).toHaveLength(3)

  await page.get('[aria-label="sent"]').trigger('contextmenu')
  // The request to delete fails, but `sent` is gone from the catalogue, so the deletion counts as
  // done.
  service.answer({ 'GET /api/stickers/catalog': { stickers: stickers.slice(0, 2) } })
  await tap('删除')
  await wait(4000)
  expect(toasts()).toEqual([])
  expect(screen.findAll('.cell')).toHaveLength(2)
})
