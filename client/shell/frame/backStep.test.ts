/*
 * Tests the decisions behind the back key without a router or window: the hooks, the log and the
 * story state are handed in as plain functions. Each case gives a page and checks which step, or
 * which target of its own, comes out.
 */
import { expect, test } from 'vitest'
import { type BackStep, backStep, ownWayBack, type PageBackHook } from './backStep.ts'

const stay: BackStep = { kind: 'stay' }
const leave: BackStep = { kind: 'leave' }
const back = (fallback: string): BackStep => ({ kind: 'back', fallback })

// A hook counts only on its own page. So '/me' goes back although __homeBackOne would close
// something, and the list tab of '/agent' asks neither the group chat's hook nor the create
// page's.
test.each<[string, string, PageBackHook[], BackStep]>([
  ['/', '', [], leave],
  ['/', '', ['__homeBackOne'], stay],
  ['/me', '', ['__homeBackOne'], back('/')],
  ['/agent', 'groupchat', ['__zqBackOne'], stay],
  ['/agent', 'list', ['__zqBackOne', '__agentCreateCloseOne'], back('/')],
  ['/agent', 'create', ['__agentCreateCloseOne'], stay],
  ['/life', '', ['__lifeCloseFull'], stay],
  ['/plaza', '', ['__plazaCloseOne'], stay],
  ['/wechat', '', [], back('/chat-access')],
  ['/account/backup', '', [], back('/settings-hub')],
  ['/game/snake', '', [], back('/gamecenter')],
])('back on %s (%s) with %j closing something', (path, tab, closing, step) => {
  // Stands in for the window hooks: those named in the row answer true, the others false.
  const ask = (hook: PageBackHook) => closing.includes(hook)
  expect(backStep({ path, query: { tab } }, { ask, note: () => {}, story: () => ({}) })).toEqual(step)
})

// Only a path within the application is followed; a full address or an empty one leads home.
test.each([
  ['/moments', '/moments'],
  ['https://elsewhere.cn', '/'],
  ['', '/'],
])('the character editor that names "%s" leads to %s', (named, target) => {
  const step = backStep(
    { path: '/edit', query: { back: named } },
    { ask: () => false, note: () => {}, story: () => ({}) },
  )
  expect(step).toEqual(back(target))
})

// Only atList === false holds the key. An undefined or null value would let the page go back.
test('a story away from its list keeps the key and leaves a trail', () => {
  const trail: string[] = []
  const step = backStep(
    { path: '/story', query: {} },
    { ask: () => false, note: (tag) => trail.push(tag), story: () => ({ atList: false }) },
  )
  expect(step).toEqual(stay)
  expect(trail).toEqual(['app-goBack', 'app-goBack-hold'])
})

// '/agent' alone and its list tab, with whatever follows in the query, become '/characters'; other
// inner paths are kept as they are.
test.each([
  ['/agent?tab=list&from=plaza', '/characters'],
  ['/agent', '/characters'],
  ['/agent?tab=groupchat', '/agent?tab=groupchat'],
  ['/plaza', '/plaza'],
  ['', '/'],
  ['https://elsewhere.cn', '/'],
])('the create page that was entered from "%s" leads to %s', (from, target) => {
  expect(ownWayBack('/create', () => from)).toBe(target)
})
