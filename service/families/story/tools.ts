// What the player changes between turns: props, the object from a chapter's end, whom they play, names, settings.
import { type Context, Hono } from 'hono'
import * as v from 'valibot'
import { storyPrices } from '../../../contract/money/prices.ts'
import { narrationLengths, propKeys, type StoryProp, storyProps } from '../../../contract/play/story.ts'
import { type AuthEnv, loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { Changed, changesOf, trimmedUpTo } from '../../guards/schemas.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { stories } from '../../store/stories/stories.ts'
import type { StoryBook } from '../../store/stories/storyBook.ts'
import { addProp, countOf, namesOf, renameIn } from './book.ts'
import { storyShelf } from './shelf.ts'
import { REVIVED_HP, revive } from './turnRules.ts'
import { LONGEST_NAME } from './worldBody.ts'

/**
 * The candle's text takes its number from REVIVED_HP, but the 5 for the dice is typed by hand and
 * has to be kept equal to LUCKY_BONUS in turnRules.ts.
 */
const effects: Record<StoryProp, string> = {
  candle: `倒下时自动点上，带着 ${REVIVED_HP} 点体力站起来`,
  sand: '回到走过的任何一轮',
  dice: '下一次判定多加 5 点',
  hint: '下一轮看清一件事，也听得见所有人的心声',
  ward: '替你挡下一次受伤',
}

const PropKey = v.picklist(propKeys)
const face = {
  name: v.optional(trimmedUpTo(LONGEST_NAME)),
  avatar: v.optional(trimmedUpTo(16)),
  changed: Changed,
}
const CastEdit = v.object({
  cast: v.array(v.object({ index: v.number(), ...face })),
  player: v.optional(v.object(face)),
})

/** Why a prop would be of no use in this book, which is then not sold. */
function objectionTo(key: StoryProp, { fall_rule, play: { state, god } }: StoryBook) {
  // Sand passes before the other tests, so it stays on sale in a room and in a finished story.
  if (key === 'sand') return
  if (god) return '附身局里只用得上时光砂'
  if (state.finished) return '这一卷已经走完了，只用得上时光砂'
  // Under this rule changeVitals keeps hp at 1 or more, so fall never runs and a candle would
  // never light.
  if (key === 'candle' && fall_rule === 'none') return '这个故事里不会倒下，用不上续命烛'
}

export function storyTools(service: Service) {
  const shelf = storyShelf(service)
  const pay = paidWork(service)
  const routes = new Hono<AuthEnv>()
  // The callback edits the book it is handed and returns the answer for the client. Refusals are
  // thrown from inside it, so they are judged on the same book that is edited.
  const change = (c: Context, apply: (book: StoryBook) => object) => pay.once(c, () => shelf.change(c, apply))

  routes.get('/:id/shop', loggedIn, (c) => {
    const book = shelf.read(c)
    return c.json({
      items: propKeys
        .filter((key) => !objectionTo(key, book))
        .map((key) => ({
          key,
          mark: storyProps[key].mark,
          name: storyProps[key].name,
          price: storyPrices.props[key],
          desc: effects[key],
        })),
    })
  })

  routes.post('/:id/buy', loggedIn, async (c) => {
    const { key } = await checkedBody(c, v.object({ key: PropKey }))
    const bill = {
      price: storyPrices.props[key],
      category: 'game',
      note: `故事 · ${storyProps[key].name}`,
      role: shelf.read(c).title,
    } as const
    return pay.purchase(c, bill, () =>
      shelf.change(c, (book) => {
        // The shop hides what objectionTo rejects, but a request can name any key, so the same
        // test runs again on the book being changed.
        const objection = objectionTo(key, book)
        if (objection) throw new Refusal(400, objection)
        const { state } = book.play
        // A candle bought after a fall is used at once: the player stands up with 40 hp and the
        // stock stays as it was. In any other case the prop is added to the stock.
        const revived = key === 'candle' && state.dead
        if (revived) revive(state)
        else addProp(state, key, 1)
        return { state, revived }
      }),
    )
  })

  routes.post('/:id/arm', loggedIn, async (c) => {
    const { key, on } = await checkedBody(c, v.object({ key: PropKey, on: v.boolean() }))
    return change(c, ({ play: { state } }) => {
      const { armedBy, name } = storyProps[key]
      // Props without an armedBy field have no switch to set.
      if (!armedBy) throw new Refusal(400, '这个到用的时候会自动生效，不用手动开')
      // Switching on needs at least one in stock, switching off needs none. Arming takes nothing
      // from the stock; spend does that during the turn.
      if (on && countOf(state, key) === 0) throw new Refusal(400, `身上没有${name}`)
      state[armedBy] = on
      return { state }
    })
  })

  routes.post('/:id/narration', loggedIn, async (c) => {
    const { len } = await checkedBody(c, v.object({ len: v.picklist(narrationLengths) }))
    return change(c, (book) => {
      book.narration_len = len
      return { ok: true }
    })
  })

  routes.post('/:id/bill-pick', loggedIn, async (c) => {
    const { pick } = await checkedBody(c, v.object({ pick: v.string() }))
    return change(c, ({ play }) => {
      // Only something still on offer can be taken. Emptying the offer right after makes it a
      // single choice: a second pick finds an empty list and is refused.
      if (!play.offered.includes(pick)) throw new Refusal(400, '这件东西已经带不走了')
      play.offered = []
      // MOST_ITEMS is not applied here, so a player with 12 items can end up with 13; changeItems
      // copes with that.
      play.state.items.push(pick)
      return { story: { state: play.state } }
    })
  })

  routes.post('/:id/attach', loggedIn, async (c) => {
    const { name } = await checkedBody(c, v.object({ name: v.string() }))
    return change(c, (book) => {
      const { state, god } = book.play
      // An empty name means letting go of the person. It skips these three tests, so it works even
      // when the room has ended or its budget is 0.
      if (name && !namesOf(book).includes(name)) throw new Refusal(400, '这一卷里没有这个人')
      if (name && god?.ending) throw new Refusal(400, '这一局已经散了')
      if (name && god?.budget === 0) throw new Refusal(400, '这一局借完了，只能看')
      // Moving to someone else starts the used count at 0 again, while naming the same person
      // keeps it.
      if (god && god.attach !== name) Object.assign(god, { attach: name, used: 0 })
      // Kept on the state as well, because the stream route compares it with what the client sends
      // to notice an outdated page.
      state.attach = name
      return { state, god }
    })
  })

  routes.post('/:id/cast', loggedIn, async (c) => {
    const { cast, player } = await checkedBody(c, CastEdit)
    return change(c, (book) => {
      if (book.play.god) throw new Refusal(400, '附身局里不能改名字')
      // Read before the edits, since the rename map needs both the old and the new names.
      const oldNames = namesOf(book)
      // An index outside the cast writes to a throwaway object and so changes nobody.
      for (const { index, ...edit } of cast) Object.assign(book.cast[index] ?? {}, changesOf(edit))
      const names = namesOf(book)
      // Tested after the edits, so that a whole set of changes is judged by its result: two people
      // may swap names in one request.
      if (names.includes('')) throw new Refusal(400, '角色名字不能空着')
      if (new Set(names).size < names.length) throw new Refusal(400, '两个角色不能同名')
      // Pairs names by their place in the cast: 甲, 乙 edited to 丙, 乙 gives 甲→丙 and 乙→乙.
      const newNames = new Map(oldNames.map((name, place) => [name, names[place] ?? name]))
      renameIn(book.play, newNames)
      // The transcript is stored apart from the book, so its speakers are renamed separately with
      // the same map.
      service.store.use(stories).renameSpeakers(book.id, newNames)
      if (player)
        book.world.player = { role: '', name: '', avatar: '', ...book.world.player, ...changesOf(player) }
      return { story: shelf.whole(book) }
    })
  })

  routes.post('/:id/feedback', loggedIn, async (c) => {
    const { vote } = await checkedBody(c, v.object({ vote: v.picklist(['up', 'down']) }))
    return change(c, (book) => {
      book.feedback = vote
      return { ok: true }
    })
  })

  return routes
}
