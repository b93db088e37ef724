/*
 * Checks that a form reports only the user's own changes, and that these go onto what is stored by
 * the time of the save. The form tests start from an empty tracked form and pass through reads,
 * edits and answers; the last two merge a stored, an earlier and an edited version.
 */
import { expect, test } from 'vitest'
import { reactive } from 'vue'
import { trackEdits, withLineEdits, withListEdits } from './edits.ts'

const openForm = () => {
  const form = reactive({ name: '', bio: '', tags: [] as string[] })
  return { form, edits: trackEdits(form) }
}

test('only read fields that differ from what is stored are changes', () => {
  const { form, edits } = openForm()
  edits.read({ name: '小满', tags: ['a'] })
  // `bio` was not read, so there is no stored value to compare with and it is left out of the
  // changes.
  form.bio = '没读到'
  form.tags.push('b')
  expect(edits.changes()).toEqual({ tags: ['a', 'b'] })
  edits.saved({ tags: ['a', 'b'] })
  expect(edits.changes()).toEqual({})
})

test('a later read brings what was changed elsewhere, and keeps what the user is editing', () => {
  const { form, edits } = openForm()
  edits.read({ name: '小满', bio: '旧' })
  form.name = '大满'
  // The edited name stays in the form, while the value it is compared with moves on to the new
  // one.
  edits.read({ name: '别处改的', bio: '新' })
  expect(form).toMatchObject({ name: '大满', bio: '新' })
  expect(edits.changes()).toEqual({ name: '大满' })
})

test('what was sent without an answer may be stored, so that taking it back is a change', () => {
  const { form, edits } = openForm()
  edits.read({ name: '小满', bio: '看海' })
  edits.leftUnanswered({ bio: '看海\n秘密' })
  expect([form.bio, edits.changes()]).toEqual(['看海', { bio: '看海' }])
  const merge = edits.lineMerge('bio')
  // The stored text equals what was sent, so the typed text replaces it whole. A merge by lines
  // would bring 秘密 back as if it were added elsewhere.
  expect(merge('看海\n秘密', '看海')).toBe('看海')
  expect(merge('看海\n学到的', '看海')).toBe('看海\n学到的')
  edits.saved({ bio: '看海' })
  expect(edits.changes()).toEqual({})
})

test('a field that was not read can be filled by the user, but not emptied', () => {
  const { edits } = openForm()
  // Both fields count as stored with the '' that the form showed, so an empty `bio` is no change.
  edits.edit({ name: '小雨', bio: '' })
  expect(edits.changes()).toEqual({ name: '小雨' })
})

test('edits of a list go onto the list as it is stored now', () => {
  const item = (id: string, text = '') => ({ id, text })
  const before = [item('kept'), item('edited'), item('removed'), item('gone elsewhere')]
  // The user's edit of `gone elsewhere` is dropped, since the stored list no longer has that
  // entry.
  const after = [item('kept'), item('edited', 'mine'), item('gone elsewhere', 'mine'), item('added')]
  const stored = [item('kept', 'theirs'), item('edited'), item('removed'), item('added elsewhere')]
  expect(withListEdits(stored, before, after)).toEqual([
    item('kept', 'theirs'),
    item('edited', 'mine'),
    item('added elsewhere'),
    item('added'),
  ])
})

test('edits of a text of lines go onto the text as it is stored now', () => {
  const merge = (stored: string, before: string, after: string) =>
    withLineEdits(stored, before, after).split('\n')
  // `learnt` is in neither of the user's versions, so it goes to the end, after the trailing line
  // break is trimmed.
  expect(merge('a\n\nc\nlearnt', 'a\n\ngone elsewhere\nc', 'mine\n\ngone elsewhere\nc\nadded\n')).toEqual([
    'mine',
    '',
    'c',
    'added',
    'learnt',
  ])
  expect(merge('a', 'a', 'a\na\n')).toEqual(['a', 'a', ''])
  expect(merge('a\nb', 'a', '')).toEqual(['b'])
})
