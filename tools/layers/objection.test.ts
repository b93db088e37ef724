/*
 * Holds the import rules against sample pairs of paths and checks how imports are read out of
 * source text. The first test treats an `undefined` result of `objection` as permission and
 * anything else as a refusal. The second needs no files, since `importsIn` gets its source as a
 * string.
 */
import { expect, test } from 'vitest'
import { importsIn, objection } from './objection.mjs'

// For example, `service/families/` may import `service/engines/` because engines stand earlier in
// `serviceLayers`; `service/store/` importing families goes upwards and is refused.
test.each([
  ['client/kit/gestures/drag.ts', 'client/shell/router.ts', false],
  ['client/shell/App.vue', 'client/conversation/chatkit/markup/markup.ts', false],
  ['client/plaza/PlazaPage.vue', 'client/conversation/exchange/useSending.ts', false],
  ['client/plaza/feed.test.ts', 'service/random.ts', false],
  ['contract/chat/chat.ts', 'client/kit/ids.ts', false],
  ['service/store/characters/skills.ts', 'service/families/typedAge.ts', false],
  ['service/families/health.ts', 'service/app.ts', false],
  ['service/service.ts', 'service/seeds/firstUser.ts', false],
  ['client/plaza/PlazaPage.vue', 'client/conversation/chatkit/markup/markup.ts', true],
  ['client/shell/routes.ts', 'client/plaza/PlazaPage.vue', true],
  ['service/families/chat/chat.ts', 'service/engines/text.ts', true],
])('%s imports %s: allowed is %s', (from, to, isAllowed) => {
  expect(objection(from, to) === undefined).toBe(isAllowed)
})

test('imports are found in all their forms', () => {
  const source = `import type { A } from './a.ts'
    import '../b.css'
    export { c } from "./c.ts"
    const d = () => import(
      './D.vue')
    const e = import.meta.glob<Layer[]>(['../*/e.ts'])
    import { ref } from 'vue'`
  // The order is that of the source, and the bare package name 'vue' is left out.
  expect(importsIn(source)).toEqual(['./a.ts', '../b.css', './c.ts', './D.vue', '../*/e.ts'])
})
