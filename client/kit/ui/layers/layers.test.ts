/*
 * Mounts dialogs, sheets and full pages, drives them through `closeTopLayer`, key events and a
 * `KeepAlive`, and reads the outcome from `update:open` events, focus and styles. The stack of
 * open layers belongs to the imported module and is shared by these tests, so a layer left open by
 * one would change what the back key reaches in the next.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { h, nextTick } from 'vue'
import { askBeforeDiscarding } from '../../unsaved.ts'
import ConfirmDialog from './ConfirmDialog.vue'
import Dialog from './Dialog.vue'
import FullPage from './FullPage.vue'
import { closeTopLayer } from './layers.ts'
import Sheet from './Sheet.vue'

test.each([
  ['dialog', Dialog],
  ['sheet', Sheet],
  ['full page', FullPage],
])('a busy %s swallows the back key and stays open', async (_name, component) => {
  const layer = mount(component as typeof Sheet, { props: { open: true, title: '保存', busy: true } })
  await nextTick()
  // True although nothing closes: the key counts as used and doesn't go on to the screen below.
  expect(closeTopLayer()).toBe(true)
  expect(layer.emitted('update:open')).toBeUndefined()

  await layer.setProps({ busy: false })
  closeTopLayer()
  expect(layer.emitted('update:open')).toEqual([[false]])
})

test('Tab cycles inside a layer and skips disabled buttons', async () => {
  mount(ConfirmDialog, {
    props: { open: true, title: '改名', disabled: true },
    slots: { default: () => h('input', { id: 'name', autofocus: true }) },
  })
  await nextTick()
  // `useLayer` moves the focus in a callback after its own `nextTick`, so the second wait leaves
  // room for that.
  await nextTick()
  const tab = (shiftKey: boolean) =>
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', shiftKey, cancelable: true }))

  expect(document.activeElement?.id).toBe('name')
  expect(tab(true)).toBe(false) // Else the browser would move the focus once more
  // Nothing focusable precedes the input, so Shift+Tab wraps to the last enabled stop.
  expect(document.activeElement?.textContent?.trim()).toBe('取消')
  tab(false)
  expect(document.activeElement?.id).toBe('name')
})

test.each([
  [true, [[false]]],
  [false, undefined],
])('the back key closes a firm dialog only when it has a cross (%s)', async (closable, updates) => {
  const dialog = mount(Dialog, { props: { open: true, title: '资料', firm: true, closable } })
  await nextTick()
  // The key is used up in both cases; only the emitted event tells whether the dialog gave way.
  expect(closeTopLayer()).toBe(true)
  expect(dialog.emitted('update:open')).toEqual(updates)
  dialog.unmount()
})

test('a ranked dialog stays on top of what opens later, and takes the back key', async () => {
  // Mounted from the highest rank down, so the order of opening works against the expected
  // stacking. `useLayer` gives ranks 3 and 1 the depths 23 and 21, and an unranked layer with no
  // other unranked one under it 0.
  const [high, low, plain] = [3, 1, 0].map((rank) =>
    mount(Dialog, { props: { open: true, rank }, attrs: { id: `rank-${rank}` } }),
  )
  await nextTick()
  await nextTick()
  const depthOf = (rank: number) =>
    Number(document.getElementById(`rank-${rank}`)?.style.getPropertyValue('--depth'))
  expect(depthOf(3)).toBeGreaterThan(depthOf(1))
  expect(depthOf(1)).toBeGreaterThan(depthOf(0))

  closeTopLayer()
  expect([high, low, plain].map((dialog) => dialog?.emitted('update:open'))).toEqual([
    [[false]],
    undefined,
    undefined,
  ])
})

test.each(['the user is sure', 'the box keeps it'])(
  'the back key discards a long text only when %s',
  async (when) => {
    let isSure = false
    // `isSure` is read when the question is asked, so the test can change the answer between its
    // two attempts.
    askBeforeDiscarding(async () => isSure)
    const layer = mount(Sheet, {
      props: { open: true, title: '写故事' },
      slots: { default: () => h('textarea') },
    })
    await nextTick()
    const box = document.querySelector('textarea')
    if (!box) throw new Error('No text box')
    box.value = '从前有座山，山里有座庙，庙里有个老和尚在讲故事。'
    // Setting `value` fires no event, and a box counts as typed in only after an input event has
    // reached the document.
    box.dispatchEvent(new Event('input', { bubbles: true }))
    const closed = async () => {
      closeTopLayer()
      // The answer comes through promises, so a timer turn lets a close follow before the events
      // are read.
      await new Promise((resolve) => setTimeout(resolve))
      return layer.emitted('update:open')
    }
    expect(await closed()).toBeUndefined()
    // A marked box is passed over in the search for long text, so the layer closes without a
    // question while `isSure` is still false.
    if (when === 'the box keeps it') box.dataset.kept = ''
    else isSure = true
    expect(await closed()).toEqual([[false]])
  },
)

test('a layer sleeps with its screen, and is back with what was typed in it', async () => {
  const Screen = {
    render: () =>
      h(
        'main',
        h(Sheet, { open: true, title: '备注' }, () => h('textarea')),
      ),
  }
  const shell = mount(
    { props: ['shown'], template: '<KeepAlive><Screen v-if="shown" /></KeepAlive>', components: { Screen } },
    { props: { shown: true } },
  )
  await nextTick()
  const box = [...document.querySelectorAll('textarea')].at(-1)
  if (box) box.value = '写到一半'
  // The direct child of the layer root is the element whose `display` is switched when the screen
  // sleeps or wakes.
  const shade = box?.closest<HTMLElement>('#layers > *')

  await shell.setProps({ shown: false })
  await nextTick()
  // The sheet's `open` is still true, but a sleeping layer leaves the stack, so the back key finds
  // nothing to close.
  expect([shade?.style.display, closeTopLayer()]).toEqual(['none', false])

  await shell.setProps({ shown: true })
  await nextTick()
  // The text was set on the element alone, so finding it again shows that the same box was kept
  // and not drawn afresh.
  expect([shade?.style.display, shade?.contains(box ?? null), box?.value]).toEqual(['', true, '写到一半'])
  shell.unmount()
})
