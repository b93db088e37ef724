/*
 * Serves the routes for starting, resuming, listing and playing the text games in `games`. The
 * rules sit behind `Game`, whose `open`, `play` and `view` work on a state that is kept here as
 * JSON in a `StoredGame` row. A start or a move runs through `pay.json`, which takes a bill, the
 * game's work, and a callback that stores the outcome and builds the reply. Since the work may
 * wait for a model, the callback checks again that the character or session still exists before it
 * writes anything.
 */
import { createHmac, randomUUID } from 'node:crypto'
import { type Context, Hono } from 'hono'
import * as v from 'valibot'
import { textGamePrices } from '../../../contract/money/prices.ts'
import {
  lifeAttributes,
  MAX_MOVE_LENGTH,
  type PendingAiGame,
  type TextGameId,
  textGames,
} from '../../../contract/play/textGames.ts'
import { engines } from '../../engines/engines.ts'
import { promptRoomOf } from '../../engines/window.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody, checkedQuery } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { textUpTo, trimmedUpTo } from '../../guards/schemas.ts'
import { paidWork, type RequestBill } from '../../money/paidWork.ts'
import { seededRandom } from '../../random.ts'
import type { Service } from '../../service.ts'
import type { StoredCharacter } from '../../store/characters/characterRecord.ts'
import { characters } from '../../store/characters/characters.ts'
import { type StoredGame, textGameRecords } from '../../store/games/textGames.ts'
import { secrets } from '../../store/secrets.ts'
import { DAY_MS } from '../../time.ts'
import { systemPromptFor } from '../../writer/prompt.ts'
import { conversations } from '../chat/conversations.ts'
import { adventure } from './adventure.ts'
import { entryOf, type Game, type GameContext, type Message } from './game.ts'
import { lifesim } from './lifesim.ts'
import { gameRewards } from './rewards.ts'
import { statisticsOf } from './statistics.ts'
import { story } from './story.ts'
import { turtle } from './turtle.ts'
import { twenty } from './twenty.ts'

const WINS_FOR_HELL = 5
/**
 * Every lookup of a session and the list of pending games use this span, so a game untouched for
 * longer can't be continued.
 */
const RESUMABLE_MS = 7 * DAY_MS

const games: Record<TextGameId, Game> = { turtle, twenty, story, adventure, lifesim }

const id = textUpTo(200)
/**
 * Taken from the contract's list, so an unknown id fails validation before anything indexes
 * `games` with it.
 */
const gameId = v.picklist(textGames.map((game) => game.id))
const option = v.optional(id)
/**
 * The option groups of all games are accepted here together. `/start` later keeps those that the
 * chosen game declares and drops the rest.
 */
const Start = v.object({
  agent_id: id,
  game: gameId,
  challenge10: v.optional(v.boolean(), false),
  ...v.entriesFromList(['mode', 'difficulty', 'world', 'role_card', 'category', 'seed', 'tone'], option),
})
/**
 * `action` and `text` default to empty strings, so the games can test them without a check for
 * undefined.
 */
const Action = v.object({
  session_id: id,
  action: v.optional(id, ''),
  text: v.optional(trimmedUpTo(MAX_MOVE_LENGTH), ''),
  alloc: v.optional(v.record(v.picklist(lifeAttributes), v.pipe(v.number(), v.integer(), v.minValue(0)))),
  talent_ids: v.optional(v.array(id)),
  /** As the player's screen shows it. The game has cost more once another device has played on. */
  spent: v.optional(v.number(), Infinity),
})
const PLAYED_ON = '这局刚刚走了另一步，看看现在到哪了再走'

export function textGameRoutes(service: Service) {
  const { store } = service
  const records = store.use(textGameRecords)
  const partners = store.use(characters)
  const pay = paidWork(service)
  const settle = gameRewards(service)
  const routes = new Hono().use(loggedIn)
  // A function rather than a constant, because the routes outlive a single request and the cutoff
  // has to move with the clock.
  const oldest = () => service.now() - RESUMABLE_MS

  // Counts wins over all games, not just the one being opened, and stops at zero: 3 wins leave 2
  // to go, 7 wins leave 0.
  const winsToHell = (account: number) =>
    Math.max(0, WINS_FOR_HELL - records.results(account).filter(({ is_won }) => is_won).length)

  // Gives the session together with its character, and refuses with the same 404 when either is
  // gone, so callers need no null checks.
  function sessionOf(account: number, sessionId: string) {
    const session = records.find(account, sessionId, oldest())
    const character = session && partners.byId(session.character_id)
    if (!session || !character) throw new Refusal(404, '这局已经过期了')
    return { session, character }
  }

  /**
   * Chance is seeded by the move, so that sending a failed move again doesn't roll the dice anew. The player knows the
   * session's id, so a key that never leaves the service goes into the seed.
   */
  function contextOf(character: StoredCharacter, game: TextGameId, move: string): GameContext {
    // An opening passes the bare session id as `move`, a later turn passes `id/moves`. The same
    // string gives the same seed, and a different count gives another one.
    const seed = createHmac('sha256', store.use(secrets).of('text games')).update(move).digest('hex')
    const { account } = character
    const scene = conversations(service).sceneOf(character, [])
    // The spread comes first, so these writing rules replace the scene's own. Half of the prompt
    // room goes to the persona, which leaves the rest for the game's prompt with its puzzle and
    // transcript.
    const persona = systemPromptFor(
      { ...scene, writingRules: '你正在和对方玩文字游戏。保持你的口吻，只按要求输出 JSON。' },
      promptRoomOf(engines(service).contextLength(account)) / 2,
    )
    return {
      characterName: character.name,
      random: seededRandom(seed),
      past: records.results(account).filter((result) => result.game === game),
      isRevealed: (puzzle) => records.isRevealed(account, puzzle),
      // Fixes the account, the purpose and the persona, so a game supplies just the schema, its
      // prompt and a fallback that builds an answer of the same shape without a model.
      ask: (schema, prompt, fallback) =>
        engines(service).json(schema, {
          account,
          purpose: 'text-game',
          messages: [
            { role: 'system', content: persona },
            { role: 'user', content: prompt },
          ],
          fallback,
        }),
    }
  }

  const billOf = (c: Context, price: number, note: string, { name }: StoredCharacter): RequestBill => ({
    price,
    category: 'game',
    note,
    role: name,
    whenShort: (short) => c.json({ ...short, success: false, need_credits: true }, 403),
  })

  // Builds the reply from the stored JSON, so what the player sees is what was saved. The caller
  // picks the messages: `/action` passes the new ones, `/continue` the whole transcript. A
  // finished game offers no options, whatever its `view` returns.
  function replyOf(session: StoredGame, messages: Message[]) {
    const { state, options, input_hint } = games[session.game].view(JSON.parse(session.state))
    const finished = session.is_finished === 1
    return {
      success: true,
      session_id: session.id,
      messages,
      state,
      options: finished ? [] : options,
      input_hint,
      finished,
      spent: session.spent,
      balance: pay.balance(session.account_id),
    }
  }

  routes.get('/list', (c) => c.json({ success: true, games: textGames }))

  routes.get('/options', (c) => {
    const { game } = checkedQuery(c, v.object({ game: gameId }), { error: '没有这个游戏' })
    const missing = winsToHell(c.get('account'))
    // The opening price is quoted for mode `me`, while `/start` computes it from the actual
    // choices, so the two can differ for a game that has its own `openingPrice`.
    return c.json({
      success: true,
      options: games[game].options,
      cost: {
        open: games[game].openingPrice?.({ mode: 'me' }) ?? textGamePrices.opening,
        call: textGamePrices.move,
        win: games[game].reward,
      },
      hell_unlocked: missing === 0,
      hell_need: missing,
    })
  })

  routes.get('/pending', (c) => {
    // Progress comes from `view`, which therefore has to work from the state alone, without a
    // context or a model.
    const sessions = records.pending(c.get('account'), oldest()).map((session): PendingAiGame => {
      const { name, emoji } = entryOf(textGames, session.game)
      return {
        session_id: session.id,
        game: session.game,
        game_label: name,
        emoji,
        agent_name: partners.byId(session.character_id)?.name ?? '',
        progress: games[session.game].view(JSON.parse(session.state)).progress,
        spent: session.spent,
      }
    })
    return c.json({ success: true, sessions })
  })

  routes.get('/stats', (c) => c.json({ success: true, stats: statisticsOf(service, c.get('account')) }))

  routes.post('/start', async (c) => {
    const account = c.get('account')
    const { agent_id, game: name, challenge10, ...asked } = await checkedBody(c, Start)
    const character = partners.findCharacter(account, agent_id)
    if (!character) throw new Refusal(404, '没有这个角色')
    const game = games[name]
    // Goes by the groups the game declares, and a group left out takes its first entry. For
    // turtle, a request without a difficulty gives `{ difficulty: 'easy' }`, and a `mode` sent
    // along is ignored.
    const chosen = Object.fromEntries(
      Object.entries(game.options).map(([group, entries]) => [
        group,
        entryOf(entries, asked[group as keyof typeof asked] ?? entries[0]?.id).id,
      ]),
    )
    // Checked on the server and before billing. The flag from `/options` merely lets the screen
    // show the lock.
    if (chosen.difficulty === 'hell' && winsToHell(account) > 0)
      throw new Refusal(403, `地狱难度还差 ${winsToHell(account)} 场胜利解锁`)

    const price = game.openingPrice?.(chosen) ?? textGamePrices.opening
    // Made before the work starts, since the opening's seed is derived from it and the stored row
    // has to carry the same id.
    const sessionId = randomUUID()
    return pay.json(
      c,
      billOf(c, price, `${entryOf(textGames, name).name} 开局`, character),
      () => game.open(chosen, contextOf(character, name, sessionId), challenge10),
      ({ state, messages }) => {
        // The character may have been deleted while the opening was being written. Refusing here
        // keeps a row from being stored for a character that is gone.
        if (!partners.byId(character.id)) throw new Refusal(404, '没有这个角色')
        const session: StoredGame = {
          id: sessionId,
          account_id: account,
          character_id: character.id,
          game: name,
          chosen: JSON.stringify(chosen),
          state: JSON.stringify(state),
          messages: JSON.stringify(messages),
          moves: 0,
          spent: price,
          is_finished: 0,
          played_at: service.now(),
        }
        records.expire(account, oldest())
        records.add(session)
        return { ...replyOf(session, messages), cost: price }
      },
    )
  })

  routes.post('/continue', async (c) => {
    const { session_id } = await checkedBody(c, v.object({ session_id: id }))
    // A finished game passes too, so its ending can be shown again. This route bills nothing and
    // changes nothing.
    const { session, character } = sessionOf(c.get('account'), session_id)
    return c.json({
      ...replyOf(session, JSON.parse(session.messages)),
      game: session.game,
      game_label: entryOf(textGames, session.game).name,
      agent_id: character.key,
      chosen: JSON.parse(session.chosen),
    })
  })

  routes.post('/action', async (c) => {
    const account = c.get('account')
    const { session_id, spent: shown, ...move } = await checkedBody(c, Action)
    const { session, character } = sessionOf(account, session_id)
    if (session.is_finished) throw new Refusal(409, '这局已经结束了')
    // `spent` doubles as a version number, since paid moves raise it. A stored 12 against a shown
    // 11 means that another device has moved. A request without the field counts as Infinity and
    // passes.
    if (session.spent > shown) throw new Refusal(409, PLAYED_ON)
    // Giving up is free but takes the same paid path with a price of 0, so the ending is settled
    // and stored like any other.
    const price = move.action === 'giveup' ? 0 : textGamePrices.move
    // A fresh copy for this move. `play` changes it in place and the callback below serialises it,
    // so a move that throws leaves the stored state as it was.
    const state: unknown = JSON.parse(session.state)
    return pay.json(
      c,
      billOf(c, price, entryOf(textGames, session.game).name, character),
      () =>
        games[session.game].play(
          state,
          move,
          contextOf(character, session.game, `${session.id}/${session.moves}`),
        ),
      ({ messages, ending }) => {
        // The character may have been deleted, and the game with it, while the model was answering
        sessionOf(account, session_id)
        const spent = session.spent + price
        // The settlement message goes last, after the game's own. It is given `spent` with this
        // move's price already included.
        const added = ending
          ? [...messages, settle(session, character, spent, ending, games[session.game].reward)]
          : messages
        // Messages of type `config` last until the next move is played and are then dropped from
        // the stored transcript.
        const earlier = (JSON.parse(session.messages) as Message[]).filter(({ type }) => type !== 'config')
        const next: StoredGame = {
          ...session,
          state: JSON.stringify(state),
          messages: JSON.stringify([...earlier, ...added]),
          spent,
          is_finished: ending ? 1 : 0,
          played_at: service.now(),
        }
        // The check on `spent` ran before the model answered, this one runs at the write. Whoever
        // loses out in between gets the same message as a player with an outdated screen.
        if (!records.advance(next)) throw new Refusal(409, PLAYED_ON)
        return replyOf(next, added)
      },
    )
  })

  return routes
}
