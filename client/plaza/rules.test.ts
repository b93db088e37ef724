/*
 * Checks the plaza's rules that need no mounted screen: addresses, labels, sorting, daily picks,
 * collections, trial replies and the conversion of a downloaded role. Most are tables or small
 * sets of roles built with `testRole`, compared with exact results. Times and random draws are
 * passed in where a rule depends on them.
 */
import { expect, test } from 'vitest'
import { plazaRoleDataOf } from '../../contract/characters/plaza.ts'
import { DAY_MS } from '../kit/time.ts'
import { mediaStorageBase } from '../shell/config.ts'
import { collectAuthorCollections, themeCollections } from './curation/collections.ts'
import { plazaHookLine } from './curation/hookLine.ts'
import { pickStartIndex, pickTodayRole, plazaDayNumber, plazaHash } from './curation/picks.ts'
import { plazaAuthorLabel } from './data/authors.ts'
import { plazaCountLabel, plazaTimeLabel } from './data/labels.ts'
import { plazaAssetUrl, sortPlazaRoles } from './data/roles.ts'
import { agentFromRole } from './download/agentFromRole.ts'
import { testRole } from './testRole.ts'
import { linesOfReply } from './trial/trialLines.ts'

const noTaste = { history: [], favourites: [], agents: [] }

// Only the listed local paths stay on the page's own host. `httpx:1` begins like a web address
// without being one, and `javascript:` becomes a plain path under the storage base, so it can't
// run as a script.
test.each([
  ['/a/b.jpg', `${mediaStorageBase}/a/b.jpg`],
  ['plaza-posters/a.jpg', '/plaza-posters/a.jpg'],
  ['/api/files/1.png', '/api/files/1.png'],
  ['httpx:1', `${mediaStorageBase}/httpx:1`],
  ['javascript:alert(1)', `${mediaStorageBase}/javascript:alert(1)`],
])('the address of %s', (path, address) => expect(plazaAssetUrl(path)).toBe(address))

test.each([
  ['小雨，总在下雨天替你留一盏灯的人。别的', '总在下雨天替你留一盏灯的人'],
  ['一二三四五，一二三四五六', '一二三四五，一二三四五六'],
  ['长'.repeat(30), `${'长'.repeat(22)}…`],
  [`${'长'.repeat(30)}；后面这句正好八字`, '后面这句正好八字'],
  ['小雨', ''],
  [' ', '等你先开口'],
])('the hook line of "%s"', (intro, line) => expect(plazaHookLine(testRole('小雨', { intro }))).toBe(line))

test('counts, times and authors are labelled', () => {
  // 9999 rounds up to `10k` although it is below ten thousand, where the unit changes to `w`.
  expect([0, 999, 1500, 9999, 12_345].map((download_count) => plazaCountLabel({ download_count }))).toEqual([
    '新',
    '999',
    '1.5k',
    '10k',
    '1.2w',
  ])
  // Month 2 is March in a JavaScript date. The 6th lies before the role's own time, so it gets the
  // plain date, as does the 14th, seven days later.
  const labels = [6, 7, 8, 9, 14].map((day) =>
    plazaTimeLabel('2025-03-07T09:05:00', new Date(2025, 2, day, 12).getTime()),
  )
  expect(labels).toEqual(['03月07日', '今天 09:05', '昨天 09:05', '2 天前', '03月07日'])
  // A bare phone number and the bare word 官方 are replaced by the general label; a longer name
  // containing that word stays.
  const authors = ['13800000000', '官方', '官方的猫'].map((creator_name) =>
    plazaAuthorLabel(testRole('a', { creator_name })),
  )
  expect(authors).toEqual(['来自vu广场', '来自vu广场', '官方的猫'])
})

test('a voice counts for a fifth more downloads', () => {
  // 10 downloads with a voice count as 12 and pass the 11 of the mute role.
  const roles = [
    testRole('mute', { download_count: 11 }),
    testRole('voiced', { download_count: 10, greeting_audio: 'a' }),
  ]
  expect(sortPlazaRoles(roles, 'hot')[0]?.id).toBe('voiced')
})

test("today's pick and the start follow the user's taste, except on an exploring day", () => {
  // Each role has a tag of its own, so a favourite tagged `t2` can point to `r2` alone.
  const roles = [9000, 3000, 900, 300, 0].map((download_count, at) =>
    testRole(`r${at}`, { download_count, tags: [`t${at}`] }),
  )
  // Four days in a row cover each remainder of the day number by 4. Remainder 3 is the exploring
  // day, and remainder 0 serves as a plain one.
  const days = [0, 1, 2, 3].map((day) => new Date(2026, 0, 5).getTime() + day * DAY_MS)
  const [exploring, plain] = [3, 0].map((rest) => days.find((day) => plazaDayNumber(day) % 4 === rest))
  const taste = { ...noTaste, favourites: [{ id: 'r2', tags: ['t2'] }] }
  expect(pickTodayRole(roles, noTaste, plain)).toMatchObject({
    role: { id: 'r0' },
    reason: '广场里最近被聊得最多',
  })
  expect(pickTodayRole(roles, taste, plain)).toMatchObject({
    role: { id: 'r2' },
    reason: '因为你最近在看「t2」',
  })
  // Exploring passes over the popular roles: only the two with the fewest downloads, 300 and 0,
  // may come up.
  expect(pickTodayRole(roles, noTaste, exploring)).toMatchObject({
    role: { id: expect.stringMatching(/r[34]/) },
    reason: '换点新面孔',
  })
  // Taste leads to `r2` at index 2. Without it, a draw of 0.99 over ten roles gives 7, not 9, so
  // the last places are out of reach.
  expect([pickStartIndex(roles, taste), pickStartIndex([...roles, ...roles], noTaste, () => 0.99)]).toEqual([
    2, 7,
  ])
  expect([plazaHash(''), plazaHash('a')]).toEqual([2166136261, 2 ** 32 - 0xe40c292c])
})

test('themes avoid each other’s covers, and a theme’s title is no author’s collection', () => {
  const author = { creator_name: '青', collection: '古风' }
  // The two differ only in id and background, so the second theme gets `b` just because the first
  // has already used `a`.
  const roles = [
    testRole('a', { ...author, tags: ['夜'], background: '1' }),
    testRole('b', { ...author, tags: ['夜'], background: '2' }),
  ]
  expect(themeCollections(roles).map(({ id, coverItem }) => [id, coverItem?.id])).toEqual([
    ['gufeng', 'a'],
    ['radio', 'b'],
  ])
  // The author's only collection bears a theme's title, which leaves nothing to list.
  expect(collectAuthorCollections(roles, '青', 'name:青')).toEqual([])
})

// Streamed pieces are joined into one line, and a plain JSON body reads the same. Errors and
// interventions come in brackets and are marked as hints, unlike the role's own words.
test.each([
  ['data: {"content":"你"}\n\ndata: {"content":"好"}\ndata: [DONE]', '你好', undefined],
  ['{"content":"你好"}', '你好', undefined],
  ['data: {"error":"忙"}', '（忙）', true],
  ['data: {"type":"content_intercepted","message":"已拦截"}', '（已拦截）', true],
  [
    'data: {"type":"safety_intervention","text":"请求助","hotlines":[{"name":"热线","tel":"12356"}]}',
    '（请求助\n热线 12356）',
    true,
  ],
])('the trial reply %s', (body, text, isHint) => {
  expect(linesOfReply(body).map((line) => [line.text, line.isHint])).toEqual([[text, isHint]])
})

test("a stranger's data file can't pass for another character", () => {
  // Kept as text because `JSON.parse` makes `__proto__` an ordinary key, which an object literal
  // would not. The voice is JSON inside a string, with a number for its id.
  const file = `{"__proto__":{"x":1},"id":"mine","slug":"顾砚","name":"假","setting":7,"backstory":"${'长'.repeat(99_999)}","voice":"{\\"id\\":5,\\"source\\":\\"clone\\"}"}`
  const agent = agentFromRole(testRole('r'), plazaRoleDataOf(JSON.parse(file)))
  expect(agent).toMatchObject({
    id: 'r',
    name: 'r',
    setting: '',
    voice: { source: 'mimo-clone', voice_id: '5' },
  })
  // `in` also searches the prototype chain, so it would find an `x` that came in through
  // `__proto__`. The backstory is cut from 99,999 characters to 20,000.
  expect(['slug' in agent, 'x' in agent, agent.backstory?.length]).toEqual([false, false, 20_000])
})
