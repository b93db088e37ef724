import { expect, test } from 'vitest'
import { fakeService } from '../../../testing/fakeService.ts'
import { mountScreen } from '../../../testing/mountScreen.ts'
import StickerPicker from './StickerPicker.vue'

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
  expect(service.bodies('POST /api/market/recent')).toEqual([{ packId: 'cats', stickerId: 'c1' }])
})

test('neither a pending sticker nor the tap that ends a long press is a pick', async () => {
  const { screen, tap, wait, toasts, service } = await openPicker()
  await tap('我的')
  await tap('新的')
  expect(toasts()).toEqual(['这张还在识别中，稍等一下'])
  await screen.find('[aria-label="旧的"]').trigger('touchstart')
  await wait(500)
  await tap('旧的')
  expect(screen.emitted('select')).toBeUndefined()
  await tap('删除')
  expect(service.sent('DELETE /api/stickers/old')).toHaveLength(1)
  expect(screen.findAll('.cell')).toHaveLength(1)
})
