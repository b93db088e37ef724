import { DOMWrapper, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { h, ref } from 'vue'
import { faceOfCover } from '../bookFace.ts'
import type { ShelfBook } from '../shelfBook.ts'
import PreviewBook from './PreviewBook.vue'
import { closeFlightOf } from './previewRules.ts'
import { usePreviewBook } from './usePreviewBook.ts'

/**
 * Tagline, intro, route and cast are empty on purpose of the page texts below, which expect the
 * words shown in their place.
 */
const ferry: ShelfBook = {
  id: 'ferry',
  kind: 'original',
  source: 'official',
  title: '渡船',
  tagline: '',
  intro: '',
  flow: [],
  cast: [],
  tags: [],
  badge: '民国悬疑长篇·完',
}
/**
 * The async variant also lets promises settle between timers, which `nextTick` in the opening
 * depends on.
 */
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)
let volumes: number[]

beforeEach(() => {
  vi.useFakeTimers()
  volumes = []
  vi.stubGlobal(
    'Audio',
    class {
      /**
       * A real audio element starts at 1 too, so a sound played before its volume is set would
       * show up as 1 in `volumes`.
       */
      volume = 1
      load() {}
      async play() {
        volumes.push(this.volume)
      }
    },
  )
})
afterEach(() => void vi.useRealTimers())

async function openPreview() {
  const host = {
    openItem: ref<ShelfBook | undefined>(ferry),
    isTaking: ref(false),
    isTextLoading: ref(false),
    origin: ref(),
    removeFlyingBook() {},
  }
  // The composable runs in the `setup` of a small host component, so that its timers and computed
  // values belong to a component as they do on the page.
  mount({
    setup() {
      const preview = usePreviewBook(host)
      return () => h(PreviewBook, { preview })
    },
  })
  // The mounted component isn't attached to the document, so the dialog is looked up from the
  // body.
  const screen = new DOMWrapper(document.body)
  const button = (name: string) =>
    screen.findAll('button').find((one) => one.attributes('aria-label') === name || one.text() === name)
  // The bar between the pages lets one pattern tell the left page from the right.
  const pages = () =>
    screen
      .findAll('.grabfold-page')
      .map((page) => page.text())
      .join('|')
  await button('翻开《渡船》')?.trigger('click')
  return { host, screen, button, pages }
}

test('the book opens by itself, is leafed through with sound, and is put away in two steps', async () => {
  const { host, screen, button, pages } = await openPreview()
  await wait(400)
  expect(screen.get('.grabfold-board').text()).toContain('书是旧书')
  // 400 + 1579 = 1979 ms, one short of `READING_AT_MS`: the book is still opening and can't be
  // leafed through yet.
  await wait(1579)
  expect(button('下一页')).toBeUndefined()
  await wait(1)
  expect(pages()).toMatch(/原创故事 · 馆藏.*翻开才知道它讲了什么。.*\|故事配图 · 民国悬疑$/)
  // The turns of the opening are silent, so the sounds counted below start with the first click.
  expect(volumes).toEqual([])

  // Three turns lead from spread 0 to 3, `SHUT_AT_BACK`, where the next button is disabled.
  for (const text of [
    /没留下路线.*还没有留下名字.*环境音 · 渡口与远境 · \w+/,
    /带走这个故事.*\|vu故事先到这里/,
    /第一页。\|$/,
  ]) {
    await button('下一页')?.trigger('click')
    await wait(900)
    expect(pages()).toMatch(text)
  }
  expect(screen.get('nav').text()).toContain('落款')
  expect(button('下一页')?.element.disabled).toBe(true)

  await button('先合上')?.trigger('click')
  // One millisecond before `CLOSED_AT_MS`. The second press falls into the closing and must
  // neither restart it nor sound again.
  await wait(1749)
  await button('合上')?.trigger('click')
  await wait(1)
  // Three page turns and one closing. The drawn book is gone, but `openItem` stays until the flat
  // book is put away by the next click.
  expect(volumes).toEqual([0.54, 0.54, 0.54, 0.22])
  expect([screen.find('.grabfold').exists(), host.openItem.value]).toEqual([false, ferry])
  await screen.get('[role="dialog"]').trigger('click')
  expect(host.openItem.value).toBeUndefined()
})

test('after a skip the opening turns no more pages, and a take holds the book open', async () => {
  const { host, screen, button, pages } = await openPreview()
  await wait(500)
  await button('跳过开头动画')?.trigger('click')
  expect(pages()).toContain('故事介绍')
  await button('下一页')?.trigger('click')
  // Long past both opening steps, at 880 and 1980 ms. Had the skip left them running, they would
  // have set the position back to the introduction.
  await wait(3000)
  expect(screen.get('nav').text()).toContain('路线 · 人物')

  // `closeOpenBook` returns early during a take, so this click must leave the dialog and its
  // disabled button in place.
  host.isTaking.value = true
  await screen.get('[role="dialog"]').trigger('click')
  expect(button('正在打开…')?.element.disabled).toBe(true)
})

test('the closing book flies to where it came from, or down when it never flew', () => {
  const open = { left: 0, top: 200, width: 400, height: 400 }
  const origin = { left: 20, top: 40, width: 60, height: 80 }
  // The scale is 60 / 200 = 0.3. The centres are (200, 400) for the open book, (300, 400) for the
  // flat one and (50, 80) for the origin, so x is 50 - 200 - 100 * 0.3 = -180 and y is 80 - 400 =
  // -320.
  expect(closeFlightOf(open, { left: 200, top: 200, width: 200, height: 400 }, origin)).toEqual({
    x: -180,
    y: -320,
    scale: 0.3,
  })
  // Without a flat box its width is taken as 200 * 1.56 = 312, and the centre of the open book
  // stands in for its own.
  expect(closeFlightOf(open, undefined, origin)).toEqual({ x: -150, y: -320, scale: 60 / 312 })
  expect(closeFlightOf(open)).toEqual({ x: 0, y: 120, scale: 0.16 })
})

// A colour or gradient is used as a background, but not when any part of it would load an address:
// `url` in capitals, with an escaped letter, or as `image-set`. Such a cover gives no face at all.
test.each([
  ['/assets/ferry.webp', 'address'],
  ['#334', 'background'],
  ['linear-gradient(135deg, #123 0%, rgba(1, 2, 3, .5))', 'background'],
  ['linear-gradient(red, blue), URL(//a.cn/seen)', undefined],
  ['linear-gradient(red, blue), \\75rl(//a.cn/seen)', undefined],
  ['#000 image-set("//a.cn/seen" 1x)', undefined],
  ['javascript:alert(1)', undefined],
])('the cover %s is shown as %s', (cover, shownAs) => {
  expect(faceOfCover(cover)).toEqual(shownAs ? { [shownAs]: cover } : {})
})
