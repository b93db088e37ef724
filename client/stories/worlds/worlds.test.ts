/*
 * Runs the story page's wizard and its fan fiction form against a fake service, and checks mostly
 * what they send to the create route. describeWorld mounts the page, opens the wizard and writes a
 * description; the tests then go through the steps as a player would. Answers can be held back to
 * test late replies. The last tests cover passages handed over through session storage and the
 * mark for unsaved input.
 */
import { expect, test } from 'vitest'
import type { StoryRecord } from '../../../contract/play/story.ts'
import { holdsUnsaved } from '../../kit/unsaved.ts'
import { fakeService, heldAnswer } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { leavePassage } from '../fanficHandoff.ts'
import { provideStoryPage } from '../page/useStoryPage.ts'
import { storyOf } from '../records.ts'
import { guessTitle } from './worldForm.ts'

const reading = {
  polished: '阿婆在等小满',
  title: '等船',
  cast: [
    { name: '阿婆', role: '摆渡人' },
    { name: '小满', role: '学徒', relation: '阿婆的孙女' },
  ],
}

/**
 * The answer to the parse route varies by test and may be a function, as with heldAnswer. The cast
 * route gives the same two people each time.
 */
async function describeWorld(parse: unknown) {
  const service = fakeService({
    'POST /api/story/parse': parse as object,
    'POST /api/story/cast': reading,
    'POST /api/story/create': { story: { id: 'new' } },
  })
  const mounted = await mountComposable(provideStoryPage)
  const page = mounted.state
  page.joined.openWorldWizard?.()
  // Thirty characters, just as many as SHORTEST_DESCRIPTION.
  page.wizard.form.desc = '雾'.repeat(30)
  return { ...mounted, service, page, wizard: page.wizard }
}

test.each([
  ['读过《 渡口 》吗，故事叫别的', '渡口'],
  ['故事叫 夜航，开头是', '夜航'],
  ['没有名字', ''],
])('the title hint of %s', (text, title) => expect(guessTitle(text)).toBe(title))

test('a new name reaches every text, a blank one falls back, and a typed title stays', async () => {
  const { wizard, service, wait, page } = await describeWorld(reading)
  wizard.form.title = '我的'
  wizard.status.isTitleTouched = true
  await wizard.parseWorldText()
  wizard.wizardNext()
  // The first name has spaces to trim and a "$&" that must survive literally. The second is blank,
  // so 小满 keeps her old name.
  for (const [index, name] of [' $&婆 ', ' '].entries())
    Object.assign(wizard.proposal.value?.cast[index] ?? {}, { name })
  wizard.wizardNext()
  await wait(10)
  // The new name has to show up in the world's text and in the other member's persona too, not
  // just in the cast.
  expect(service.bodies('POST */create')).toMatchObject([
    {
      title: '我的',
      world: { user_world: '$&婆在等小满' },
      cast: [{ name: '$&婆' }, { name: '小满', persona: '学徒；$&婆的孙女' }],
    },
  ])
  expect(page.state.story?.id).toBe('new')
})

test('after a reading without people the second step asks for them', async () => {
  const { wizard, wait } = await describeWorld({ cast: [] })
  await wizard.parseWorldText()
  wizard.wizardNext()
  await wait(10)
  // The reading brought nobody, so these two can only come from the cast route.
  expect(wizard.proposal.value?.cast).toHaveLength(2)
})

test('a late reading does not fill the next world', async () => {
  const held = heldAnswer()
  const { wizard, page, wait } = await describeWorld(held.answer)
  // Not awaited, because the answer is held until the wizard has been opened again.
  void wizard.parseWorldText()
  await wait(10)
  page.joined.openWorldWizard?.()
  held.give(reading)
  await wait(10)
  // Opening the wizard anew also has to end the parsing state, or the new form would seem busy
  // with the old request.
  expect([wizard.form.polished, wizard.status.isParsing]).toEqual(['', false])
})

test('a passage handed over by the plaza is taken once and split into premise and detail', async () => {
  const { page, service } = await describeWorld({})
  // Of these 1000 characters the first 300 end the premise and the next 600 become the detail. The
  // last 100 are sent in the opening alone.
  const text = '甲'.repeat(300) + '乙'.repeat(600) + '丙'.repeat(100)
  sessionStorage.setItem('rerev_fanfic_prefix_v1', JSON.stringify({ text }))
  page.joined.openFanficForm?.()
  // Mixes three separators and ends with one, which must not add a nameless member.
  page.fanfic.form.castText = '阿婆、小满 陈灯，'
  await page.fanfic.continueFanfic()
  expect(service.bodies('POST */create')).toMatchObject([
    {
      title: '续写',
      opening: text,
      world: { premise: expect.stringMatching(/：甲{300}$/) as string, detail: '乙'.repeat(600) },
      cast: [{ name: '阿婆' }, { name: '小满' }, { name: '陈灯' }],
    },
  ])
  // The passage is removed once taken, so opening the form again can't bring it back.
  expect(sessionStorage.getItem('rerev_fanfic_prefix_v1')).toBeNull()
})

test('leaving a form asks only when the player has written in it', async () => {
  const { page } = await describeWorld({})
  // describeWorld has already written a description, which counts as the player's input.
  expect(holdsUnsaved()).toBe(true)
  const passage = '旧故事里的一段长长的正文。'.repeat(3)
  leavePassage('渡口', passage)
  page.joined.openFanficForm?.()
  // Text that the form was opened with doesn't count as unsaved; only the addition below does.
  expect([page.fanfic.form.text, holdsUnsaved()]).toEqual([passage, false])
  page.fanfic.form.text += '雾散了'
  expect(holdsUnsaved()).toBe(true)

  // The same rule for a replay: the wizard starts with the old story's text and holds nothing
  // unsaved until that is changed.
  page.showStory(storyOf({ id: 'old', world: { user_world: passage } }) as StoryRecord)
  page.joined.replayWorld?.()
  expect([page.wizard.form.desc, holdsUnsaved()]).toEqual([passage, false])
  page.wizard.form.desc += '雾散了'
  expect(holdsUnsaved()).toBe(true)
})
