/*
 * Serves the memory page through two groups of routes, both for logged-in users and both working
 * on the account that the login puts into the context. Bodies and queries are checked first; then
 * `books` lists and removes entries, while settings, access levels and the text of notes go
 * straight to the `memoryBooks` store. A missing character or entry ends as a `Refusal` with 404.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import {
  type MemoryRoleSummary,
  memoryAccessLevels,
  type UserMemory,
} from '../../../contract/characters/memories.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody, checkedQuery, wholeNumber } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { characters } from '../../store/characters/characters.ts'
import { memoryBooks } from '../../store/chats/memoryBooks.ts'
import { books, noteNumber } from './books.ts'

const Filter = v.object({
  limit: wholeNumber(300, 1, 1000),
  source_agent: v.optional(v.string()),
  source_type: v.optional(v.string()),
})
const Limit = v.object({ limit: wholeNumber(500, 1, 1000) })
/**
 * Trimming comes before the length checks, so a note of spaces alone is refused and surrounding
 * blanks don't count towards the 2000.
 */
const Note = v.object({ content: v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(2000)) })
const Automatic = v.object({ auto_memory: v.boolean() })
const Access = v.object({ access: v.record(v.string(), v.picklist(memoryAccessLevels)) })

const noteLimits = { error: '记忆需要 1 到 2000 个字' }
const noEntry = () => new Refusal(404, '这条记忆已经不在了')

type Env = { Variables: { account: number } }

/**
 * Groups entries for the counts. The three words also work as `source_agent` filters for entries
 * that carry no character key.
 */
function sourceOf({ source_type }: UserMemory) {
  if (source_type === 'manual') return 'me'
  return source_type === 'legacy_shared' ? 'other' : 'agents'
}

/**
 * The search is bound to the account, so another user's character is refused just like one that
 * doesn't exist.
 */
function characterOf({ store }: Service, account: number, key: string) {
  const character = store.use(characters).findCharacter(account, key)
  if (!character) throw new Refusal(404, '没有这个角色')
  return character
}

/** The book about the user that all characters share: /api/user-memories. */
export function userMemories(service: Service) {
  const { store, now } = service
  const kept = store.use(memoryBooks)
  const book = books(service)
  const routes = new Hono<Env>()
  routes.use(loggedIn)

  function accessOf(account: number) {
    const listed = store.use(characters).list(account)
    return Object.fromEntries(listed.map(({ id, key }) => [key, kept.levelOf(id)]))
  }

  routes.get('/settings', (c) => c.json({ auto_memory: kept.isAutomatic(c.get('account')) }))
  routes.put('/settings', async (c) => {
    const { auto_memory } = await checkedBody(c, Automatic)
    kept.setAutomatic(c.get('account'), auto_memory)
    return c.json({ success: true, auto_memory })
  })

  routes.get('/access', (c) => c.json({ access: accessOf(c.get('account')) }))
  routes.put('/access', async (c) => {
    const { access } = await checkedBody(c, Access)
    const account = c.get('account')
    // `characterOf` throws on an unknown key in the middle of the loop; the transaction keeps the
    // levels set before it from staying behind. Characters that the body doesn't name keep their
    // level.
    store.transaction(() => {
      for (const [key, level] of Object.entries(access))
        kept.setLevel(characterOf(service, account, key).id, level)
    })
    return c.json({ success: true, access: accessOf(account) })
  })

  routes.get('/', (c) => {
    const { limit, source_agent, source_type } = checkedQuery(c, Filter)
    const all = book.shared(c.get('account'))
    // Counted before the filters, whereas `total` is taken after them and before the limit. With 5
    // entries, 3 matches and a limit of 2, the counts add up to 5, `total` is 3 and 2 items are
    // sent.
    const by_source = { me: 0, other: 0, agents: 0 }
    for (const entry of all) by_source[sourceOf(entry)]++
    // An entry learnt by a character is matched by that character's key, a note by its group:
    // `source_agent=me` finds the manual notes.
    const items = all
      .filter((entry) => !source_type || entry.source_type === source_type)
      .filter((entry) => !source_agent || (entry.source_agent ?? sourceOf(entry)) === source_agent)
    return c.json({
      items: items.slice(0, limit),
      total: items.length,
      by_source,
      auto_memory: kept.isAutomatic(c.get('account')),
    })
  })
  routes.post('/', async (c) => {
    const { content } = await checkedBody(c, Note, noteLimits)
    // The `n` prefix must match what `noteNumber` parses and what `shared` lists, or the new note
    // couldn't be changed or deleted by this id.
    return c.json({ success: true, id: `n${kept.addNote(c.get('account'), 'manual', content, now())}` }, 201)
  })
  routes.patch('/:id', async (c) => {
    const { content } = await checkedBody(c, Note, noteLimits)
    // Learnt facts can't be edited here: `n12` gives note 12, but a fact's id, which starts with
    // `f`, gives 0.
    if (!kept.changeNote(c.get('account'), noteNumber(c.req.param('id')), content, now())) throw noEntry()
    return c.json({ success: true })
  })
  routes.delete('/:id', (c) => {
    if (!book.removeShared(c.get('account'), c.req.param('id'))) throw noEntry()
    return c.json({ success: true })
  })
  return routes
}

/** The book that each character keeps for itself: /api/agent-memories. */
export function agentMemories(service: Service) {
  const book = books(service)
  const routes = new Hono<Env>()
  routes.use(loggedIn)

  routes.get('/summary', (c) => {
    // Read once for the whole account and then filtered for each character in the loop.
    const shared = book.shared(c.get('account'))
    const listed = service.store.use(characters).list(c.get('account'))
    const roles = listed.map((character): MemoryRoleSummary => {
      const own = book.own(character)
      const written = shared.filter(({ source_agent }) => source_agent === character.key)
      // Both lists come latest first, so their first entries hold the newest dates. A missing date
      // becomes an empty array that `flat` drops; with neither date, `recent_date` is undefined.
      const dates = [own[0]?.date ?? [], written[0]?.date ?? []].flat()
      return {
        slug: character.key,
        name: character.name,
        avatar: character.avatar,
        remembered: written.length,
        own_total: own.length,
        recent_date: dates.sort().at(-1),
      }
    })
    return c.json({ roles })
  })
  routes.get('/:slug/memories', (c) => {
    const { limit } = checkedQuery(c, Limit)
    const items = book.own(characterOf(service, c.get('account'), c.req.param('slug')))
    return c.json({ items: items.slice(0, limit), total: items.length })
  })
  routes.delete('/:slug/memories/:id', (c) => {
    const character = characterOf(service, c.get('account'), c.req.param('slug'))
    // The id is a digest of the entry's words, not a row number, so lines with the same words and
    // a learnt fact that reads the same are removed together.
    if (!book.removeOwn(character, c.req.param('id'))) throw noEntry()
    return c.json({ success: true })
  })
  return routes
}
