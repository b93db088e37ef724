/*
 * Runs the composer as part of a whole conversation against a fake service, and checks both what
 * lands in the draft and what is sent. The tests act through the returned state, wait for the
 * requests to go out and then read the request bodies in the order in which they were made.
 * Uploads, quotes and questions about old messages are covered along with stickers.
 */
import { expect, test } from 'vitest'
import { ref } from 'vue'
import { fakeService, heldAnswer, refused } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { useKeptPictures } from '../chatkit/input/useKeptDraft.ts'
import { entryOf } from '../entries.ts'
import { useConversation } from '../useConversation.ts'

/**
 * Answers given by a test are spread last, so they replace a default with the same pattern.
 */
async function open(answers = {}) {
  const service = fakeService({ '*': {}, '*/list': { agents: [] }, ...answers })
  return { service, ...(await mountComposable(() => useConversation('gu'))) }
}

test('emoji and built-in stickers are written into the text, the others are sent at once', async () => {
  const { state: chat, service, wait } = await open()
  chat.applyStickerPick({ url: '', name: '笑脸', text: '😀', fromEmoji: true })
  chat.applyStickerPick({ url: '', name: '微笑', builtin: true })
  // Two spaces stand between them: one ends the emoji, the other is put before whatever joins a
  // draft that isn't empty.
  expect(chat.draft.value).toBe('😀  [微笑] ')

  chat.applyStickerPick({ url: '/api/stickers/file/7', name: '晚安', stickerId: '7', fromSticker: true })
  chat.applyStickerPick({ url: '/api/market/stickers/download/fish/a20', name: '摸鱼', stickerId: 'a20' })
  await wait(50)
  const [own, market] = service.bodies('POST */send')
  expect(market).toMatchObject({ message: '![摸鱼](/api/market/stickers/download/fish/a20)' })
  expect(own).toMatchObject({ message: '', sticker_id: '7', lib_images: ['/api/stickers/file/7'] })
  // The id of the user's own sticker must not leak into the next message, and a market sticker's
  // own id isn't sent either.
  expect(market).not.toHaveProperty('sticker_id')
  expect(chat.messages.value.map(({ content }) => content)).toHaveLength(2)
})

test('pictures are uploaded in turn, and one that is too large does not stop the next', async () => {
  const { state: chat, service, toasts } = await open()
  // The address is numbered by the pictures attached so far, so uploads running side by side would
  // both get /1.png. The refused file adds none, which makes the third file number 2.
  service.answer({ '*/upload-image': () => ({ url: `/${chat.attachments.value.length + 1}.png` }) })
  const picture = (bytes: number) => new File([new Uint8Array(bytes)], 'a.png')
  await chat.uploadInTurn([picture(1), picture(30 * 1024 * 1024), picture(1)])
  expect(chat.attachments.value).toEqual(['/1.png', '/2.png'])
  expect(toasts()).toEqual(['图片上传失败: 文件过大，最大 20MB'])
  expect(chat.isUploading.value).toBe(false)
})

test('a picture whose upload outlasts its chat waits there', async () => {
  const held = heldAnswer()
  const { state: chat, screen, wait } = await open({ '*/upload-image': held.answer })
  void chat.uploadChatImage(new File(['cat'], 'cat.png'))
  await wait(50)
  // The chat is left while the answer is still held back, so the address can no longer go into its
  // attachments. It is kept under the chat's slug instead, where the next mount for 'gu' finds it.
  screen.unmount()
  held.give({ url: '/cat.png' })
  await wait(50)

  const pictures = ref<string[]>([])
  await mountComposable(() => useKeptPictures(pictures, () => 'gu'))
  expect(pictures.value).toEqual(['/cat.png'])
})

test('a quote travels with the next message only, also when that is tried again', async () => {
  const { state: chat, service, wait } = await open({ 'POST */send': refused(500, {}) })
  chat.setQuote(entryOf({ role: 'assistant', content: '明天去看海吧' }))
  for (const text of ['好呀', '几点']) {
    chat.draft.value = text
    chat.submitInput()
    // Each text has to go out as its own request before the next is typed, because the bodies are
    // told apart by position below.
    await wait(400)
  }
  const [first] = chat.messages.value
  // The second message has gone out without a quote by now, so the retry can only get it from the
  // failed entry itself.
  await chat.retryFailedSend(first)
  await wait(50)
  const reply_to = { role: 'assistant', content: '明天去看海吧' }
  const [answered, plain, again] = service.bodies('POST */send')
  expect([answered, again]).toMatchObject([{ reply_to }, { reply_to }])
  expect(plain).not.toHaveProperty('reply_to')
})

test.each([
  [{ role: 'user', content: '![猫猫笑哭](/api/market/stickers/download/cats/s1)' }, '[猫猫笑哭]'],
  [{ role: 'user', content: '', images: ['/cat.png'] }, '[图片]'],
  [{ role: 'user', content: '在吗\n===\n看这个' }, '在吗\n看这个'],
  [{ role: 'assistant', content: '听[music:夜航|半日|/tunes/a.mp3]![面包](/b.webp)' }, '听[图片] 🎵 夜航'],
  [{ role: 'assistant', content: '听 https://y.qq.com/songDetail/1' }, '听 https://y.qq.com/songDetail/1'],
])('stickers, pictures and songs are named in a quote and in a question: %o', async (message, words) => {
  const { state: chat, service, wait } = await open()
  chat.setQuote(entryOf(message))
  // Quote and question are set from the same message, so one send shows that both use the same
  // words. In the fourth row the song keeps its title only and moves behind the picture.
  chat.remindOf(entryOf(message))
  expect(chat.draft.value).toContain(`「${words}」`)
  chat.submitInput()
  await wait(400)
  expect(service.bodies('POST */send')).toMatchObject([{ reply_to: { content: words } }])
})

test('asking about an old message keeps what was typed, and another choice takes the place of the question', async () => {
  const { state: chat } = await open()
  chat.draft.value = '写到一半的信'
  for (const content of ['去看海', '去爬山']) chat.remindOf(entryOf({ role: 'user', content }))
  // The second question replaces the first together with its line break, so the letter is followed
  // by just one question.
  expect(chat.draft.value).toBe('写到一半的信\n还记得吗？之前你说过：「去爬山」')
})
