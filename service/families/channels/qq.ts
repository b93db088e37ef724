/*
 * Serves the web routes by which a logged-in account binds a QQ bot, picks its character and
 * settings, and unbinds it. Lasting choices live in the channel record, while a login under way is
 * kept in memory, in sessions. Binding begins with /bind/start, which hands out a code and a
 * session id; the client then polls /bind/poll with that id until it reads success or expired.
 */
import { randomUUID } from 'node:crypto'
import { type Context, Hono } from 'hono'
import * as v from 'valibot'
import {
  QQ_CODE_SECONDS,
  QQ_MOST_SEGMENTS,
  type QqBindSession,
  type QqChannelState,
} from '../../../contract/account/channels.ts'
import { voicePrices } from '../../../contract/money/prices.ts'
import { assertAdult } from '../../guards/adults.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody, checkedQuery } from '../../guards/checkedBody.ts'
import { ownOrigin } from '../../guards/ownPages.ts'
import { chatPlaceOf, chatTurnBill } from '../../money/chatTurn.ts'
import type { MessengerLogin } from '../../outside/messenger/messenger.ts'
import type { Service } from '../../service.ts'
import type { Login } from '../../store/accounts/logins.ts'
import { channels } from '../../store/chats/channels.ts'
import { bindings, slugOf, speaks } from './bindings.ts'

const Role = v.object({ slug: v.string(), autoRead: v.optional(v.boolean(), false) })
const Settings = v.object({ noSplit: v.boolean() })
const Poll = v.object({ sessionId: v.string() })

interface Session {
  id: string
  login: MessengerLogin
  expiresAt: number
}

export function qq(service: Service) {
  const { store, now } = service
  const records = store.use(channels)
  const bound = bindings(service)
  /** By account: a new code ends the one before it. */
  const sessions = new Map<number, Session>()
  const routes = new Hono<{ Variables: { account: number; login: Login } }>()

  const channelOf = (c: Context) => records.of(c.get('account'), 'qq')

  // Cancels before deleting, because the login is reached through the map. For an account without
  // a session it does nothing.
  function endSession(account: number) {
    sessions.get(account)?.login.cancel()
    sessions.delete(account)
  }

  function stateOf(c: Context): QqChannelState {
    const channel = channelOf(c)
    const role = bound.roleOf(channel)
    const autoRead = role !== undefined && speaks(channel, role)
    // Stays undefined without a character, and the client then gets null as the cost. With one,
    // the price of a reading is added only if replies are spoken; a turn price of 0 still counts
    // as a price and isn't turned into null.
    const turnPrice = role && chatTurnBill(service, role.account, chatPlaceOf(role)).price
    // A lapsed login keeps its address, so bound stays true while connected turns false and
    // terminal asks for a new binding.
    return {
      bound: channel.address !== null,
      connected: channel.address !== null && !channel.is_lapsed,
      roleId: role ? slugOf('qq', role) : '',
      roleName: role?.name ?? '',
      costPerMessage: turnPrice === undefined ? null : turnPrice + (autoRead ? voicePrices.reading : 0),
      noSplit: !bound.splits(channel, role),
      noSplitSource: channel.splits === null ? 'default' : 'manual',
      maxSegments: QQ_MOST_SEGMENTS,
      last_error: channel.last_error,
      terminal: channel.is_lapsed ? '机器人已下线，请重新绑定。' : '',
      autoRead,
      appId: channel.peer,
      stats: { recv: channel.received, sent: channel.sent },
    }
  }

  routes.get('/state', loggedIn, (c) => c.json(stateOf(c)))
  routes.get('/roles', loggedIn, (c) => c.json({ roles: bound.roles(c.get('account'), 'qq') }))

  routes.post('/bind/start', loggedIn, (c) => {
    const account = c.get('account')
    assertAdult(service, account, 'bindMessenger')
    // Comes after the adult check, so that a request refused there leaves an earlier code working.
    endSession(account)
    const expiresAt = now() + QQ_CODE_SECONDS * 1000
    const login = bound.beginLogin(c.get('login'), 'qq', ownOrigin(c, service), expiresAt)
    const id = randomUUID()
    sessions.set(account, { id, login, expiresAt })
    // The code is a secret: this keeps it out of the stored answers
    c.header('cache-control', 'no-store')
    return c.json({ qrUrl: login.code, sessionId: id } satisfies QqBindSession)
  })
  routes.get('/bind/poll', loggedIn, (c) => {
    const session = sessions.get(c.get('account'))
    // Without a session the left side is undefined, which equals no id, and the id of a replaced
    // code doesn't match either. Both read as expired.
    if (session?.id !== checkedQuery(c, Poll).sessionId) return c.json({ status: 'expired' })
    // Asked before the clock is, so that a confirmed login still reads as success when the poll
    // comes after the expiry.
    if (session.login.phase === 'confirmed') return c.json({ status: 'success' })
    return c.json({ status: now() < session.expiresAt ? 'waiting' : 'expired' })
  })

  routes.post('/role', loggedIn, async (c) => {
    const { slug, autoRead } = await checkedBody(c, Role)
    const channel = channelOf(c)
    bound.chooseRole(channel, slug)
    // An omitted autoRead arrives as false and is stored as 0, so choosing a character without it
    // turns the voice off.
    records.change(channel.id, { speaks: Number(autoRead) })
    return c.json({ ok: true })
  })
  routes.post('/settings', loggedIn, async (c) => {
    const body = await checkedBody(c, Settings)
    // The record holds the opposite of the request: noSplit true stores 0, false stores 1. Either
    // makes noSplitSource manual, as only null counts as default.
    records.change(channelOf(c).id, { splits: Number(!body.noSplit) })
    const { noSplit, noSplitSource, maxSegments } = stateOf(c)
    return c.json({ noSplit, source: noSplitSource, maxSegments })
  })

  routes.post('/unbind', loggedIn, (c) => {
    const channel = channelOf(c)
    endSession(channel.account_id)
    bound.unbind(channel, false)
    // Null, unlike 0, means that no choice was made, so a later binding starts without a character
    // and with the default settings.
    records.change(channel.id, { character_id: null, splits: null, speaks: null })
    return c.json({ ok: true })
  })

  return routes
}
