/*
 * Checks the plaza's plain rules without drawing a page: how presets, rooms and uploads are sorted
 * onto shelves, what address the 3D frame gets, and how the blank book's form is filled and saved.
 * The form tests run in the order a user meets them: `parsedFields` or `pastedFields` gives
 * fields, `Object.assign` merges them into the form, and `uploadOf` turns the form's text into the
 * lists that are sent.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '../../kit/time.ts'
import { freshForm, parsedFields, pastedFields, storyFlowOf, uploadOf } from './blank/blankForm.ts'
import { type FramedItem, frameAddress, framePicture } from './bookFrame.ts'
import { fillShelves, isNewBook } from './library/shelves.ts'
import { seedFanficBooks } from './seedBooks.ts'
import { sourceLabel } from './shelfBook.ts'

test('uploads stand first, and one of an unknown kind nowhere', () => {
  const uploads = [
    { id: 'a', kind: 'ensemble' },
    { id: 'b', kind: 'poem' },
    { id: 'c', kind: 'fanfic' },
  ]
  const shelves = fillShelves([{ id: 'block' }, { id: 'ferry' }], [{ id: 'room' }], uploads)
  // `Object.values` follows key order, so this pins the order of the shelves as well as that of
  // the books. The preset "block" belongs to the fourth shelf, behind the upload "a"; "poem"
  // matches no shelf and is dropped.
  expect(Object.values(shelves).map((books) => books.map(({ id }) => id))).toEqual([
    ['ferry'],
    ['c', 'fan-ferry', 'fan-night', 'fan-paper'],
    ['room'],
    ['a', 'block'],
  ])
  // Every seed passage has to be 160 to 190 characters long.
  for (const { content } of seedFanficBooks) expect(Math.abs(content.length - 175)).toBeLessThanOrEqual(15)
})

test.each([
  [{}, '你放上去的'], // The service doesn't tell whose it is
  [{ is_own: true }, '你放上去的'],
  [{ is_own: false }, '馆藏'],
])('an upload with %j stands there as "%s"', (fields, label) => {
  const [book] = fillShelves([], [], [{ id: 'a', kind: 'god', ...fields }]).god
  expect(book && sourceLabel(book)).toBe(label)
})

test('an upload is new for seven days', () => {
  // `created_at` counts seconds while the clock counts milliseconds. With the clock at day 10 the
  // books are 6, 8 and 10 days old, so the first alone is new.
  const uploads = [4, 2, 0].map((day) => ({ id: day, kind: 'god', created_at: (day * DAY_MS) / 1000 }))
  expect(fillShelves([], [], uploads).god.map((book) => isNewBook(book, '', 10 * DAY_MS))).toEqual([
    true,
    false,
    false,
  ])
})

test.each<[FramedItem, string | null, string | null]>([
  [{ cover: '/assets/a.webp' }, '/assets/a.webp', null],
  [{ cover: 'linear-gradient(red, blue)' }, null, null],
  [{}, null, 'blank'],
])('the frame of %j has the cover %s and the mode %s', (item, cover, mode) => {
  // `forceBlank` is off, so the mode "blank" in the last row comes from the missing cover. A
  // gradient isn't passed on as a cover, yet doesn't make the book blank.
  const address = frameAddress(item, framePicture(item), { cta: '带走', edit: false, forceBlank: false })
  const query = new URLSearchParams(address.split('?')[1])
  expect([query.get('cover'), query.get('mode')]).toEqual([cover, mode])
})

test('the form is saved as lists, and a parse wipes nothing that was typed', () => {
  const form = {
    ...freshForm('god'),
    title: ' 夜 ',
    flowText: '1\n\n 2\n3\n4\n5\n6\n7',
    castText: '甲、乙,丙，丁 戊',
  }
  // The typed title has to survive the parsed one, and the empty cast list mustn't clear
  // `castText`; the tags were still empty, so they are taken.
  Object.assign(form, parsedFields(form, { title: '别的', cast: [], tags: ['雨'] }))
  // Of the seven route lines that aren't blank the first six are kept, each trimmed. The cast is
  // split at both kinds of comma, at "、" and at spaces.
  expect(uploadOf(form)).toMatchObject({
    title: '夜',
    flow: Array.from('123456'),
    cast: Array.from('甲乙丙丁戊'),
    tags: ['雨'],
  })
})

test('a second reading renews what the first one found, and leaves what the user wrote', () => {
  const form = { ...freshForm('original'), intro: '我写了一晚上的介绍' }
  Object.assign(form, parsedFields(form, { intro: '一', tagline: '二', tags: ['雨'] }))
  // The user changes a field that the first reading had filled. From then on it counts as typed,
  // while `tagline` still holds what was found and may be replaced.
  form.tagsText = '旧信'
  Object.assign(form, parsedFields(form, { intro: '三', tagline: '四', tags: ['风'] }))
  expect(form).toMatchObject({ intro: '我写了一晚上的介绍', tagline: '四', tagsText: '旧信' })
})

test('a pasted story is written out with its speakers', () => {
  const turns = [
    { text: '起雾了' },
    { role: 'user', text: '走吧' },
    { name: '阿婆', text: '等等' },
    { name: '谁', text: ' ' },
  ]
  // The essentials open the text. A turn of the user gets "你：", a named one its name, and one
  // without either stands bare; the blank turn is dropped although it has a name. The cast may mix
  // records and plain strings.
  expect(
    pastedFields('s1', {
      title: '渡',
      essentials: '过江',
      turns,
      world: { cast: [{ name: '阿婆' }, '小满'] },
    }),
  ).toMatchObject({
    content: '过江\n\n起雾了\n\n你：走吧\n\n阿婆：等等',
    castText: '阿婆、小满',
    flowText: '',
    ambientSeed: 's1',
  })
})

// `world.flow` goes before `story_flow` and is cut into trimmed lines. A chapter gives its title,
// its name or itself when it is a string, and an empty `chapter_plan` falls through to `chapters`.
test.each([
  [{ world: { flow: '一\n 二' }, story_flow: ['三'] }, ['一', '二']],
  [{ chapter_plan: [{ title: '一' }, { name: '二' }, '三'] }, ['一', '二', '三']],
  [{ chapter_plan: [], chapters: [{ title: '一' }] }, ['一']],
])('the route of %j', (story, flow) => {
  expect(storyFlowOf(story)).toEqual(flow)
})
