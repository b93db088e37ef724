/*
 * Serves the conversations of an account with its characters: reading, sending, searching,
 * correcting, deleting and exporting. A request passes the login first; then the slug is looked up
 * within that account, and the handler finds the character in the context. Sending has two steps,
 * accepting the turn and then answering it under the same id, which lets a repeated request get
 * the same reply. Changes that touch a message together with what was learnt from it run in one
 * transaction, so that history and memory stay in step.
 */
import { Hono } from 'hono'
import { createMiddleware } from 'hono/factory'
import * as v from 'valibot'
import { LONGEST_MESSAGE } from '../../../contract/chat/chat.ts'
import { type Shortfall, TOO_FEW_CREDITS } from '../../../contract/money/moneyReplies.ts'
import { ModelFailure } from '../../engines/engines.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { requestId } from '../../guards/repeats.ts'
import { textUpTo, trimmedUpTo } from '../../guards/schemas.ts'
import { clamp } from '../../numbers.ts'
import type { Service } from '../../service.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { intros } from '../../store/characters/intros.ts'
import { channels } from '../../store/chats/channels.ts'
import { facts } from '../../store/chats/facts.ts'
import { forgottenMemories } from '../../store/chats/forgottenMemories.ts'
import { extrasOf, messageOf, messages } from '../../store/chats/messages.ts'
import { sharedMessages } from '../../store/chats/sharedMessages.ts'
import { stampOf } from '../../store/chats/stamps.ts'
import { lifeKeeper } from '../life/keeper.ts'
import { songTalk } from '../music/songTalk.ts'
import { chatBans } from '../safety/chatBans.ts'
import { sendFile, streamOf } from '../sendFile.ts'
import { memoryKeeper } from '../skills/memoryKeeper.ts'
import { ownStickers } from '../stickers/ownStickers.ts'
import { voiceMessages } from '../voice/voiceMessages.ts'
import { eraseCharacter } from './characterErasure.ts'
import { conversationAsText } from './conversationAsText.ts'
import { conversations } from './conversations.ts'
import { initiative } from './initiative.ts'
import { withoutPicture } from './withoutPicture.ts'

/**
 * Also the border of the archive: that route returns what is older than this many messages, so
 * both have to use the same number.
 */
const PAGE = 50
const LARGEST_PAGE = 200
const FOUND = 50

const Text = textUpTo(LONGEST_MESSAGE)
/**
 * Takes http and https addresses and paths with a single leading slash.
 * '/api/image/uploaded/1.png' passes, while '//host/1.png' does not, since a browser reads that as
 * another host.
 */
const Address = v.pipe(v.string(), v.maxLength(2000), v.regex(/^(https?:\/\/|\/(?!\/))/i))
const Pictures = v.optional(v.pipe(v.array(Address), v.maxLength(30)), [])
const Stamp = v.union([v.string(), v.number()])

const Send = v.object({
  message: v.optional(Text, ''),
  search: v.optional(v.boolean(), false),
  client_msg_id: v.optional(textUpTo(100)),
  images: Pictures,
  lib_images: Pictures,
  sticker_id: v.optional(textUpTo(100)),
  reply_to: v.optional(v.object({ role: v.picklist(['user', 'assistant']), content: textUpTo(400) })),
  type: v.optional(v.literal('voice')),
  audio: v.optional(Address),
  duration: v.optional(v.pipe(v.number(), v.minValue(0))),
  asr: v.optional(Text),
  /** What is playing, when the message comes from the music player. */
  music_context: v.optional(Text),
})
const Search = v.object({ q: trimmedUpTo(200) })
/**
 * Trimmed before the length is checked, so a correction made of spaces is refused.
 */
const Edit = v.object({ content: v.pipe(Text, v.trim(), v.minLength(1)) })
const Message = v.object({
  ts: Stamp,
  role: v.picklist(['user', 'assistant']),
  /** The only picture of the message to delete; without one the whole message goes. */
  picture: v.optional(Address),
})
const Exchange = v.object({ text: v.optional(Text, ''), assistant_text: v.optional(Text, '') })
const Intro = v.object({
  score: v.pipe(v.number(), v.integer(), v.minValue(0), v.maxValue(6)),
  skipped: v.boolean(),
})
const AutoRead = v.object({ auto_read: v.boolean() })

/**
 * The character is set by the lookup below. A route that leaves that out would find it undefined,
 * whatever the type says.
 */
type AuthEnv = { Variables: { account: number; character: StoredCharacter } }

/** The conversations with skills and agents. */
export function chat(service: Service) {
  const { store, now } = service
  const records = store.use(characters)
  const history = store.use(messages)
  const known = store.use(facts)
  const recordings = store.use(voiceMessages)
  const conversation = conversations(service)
  const unprompted = initiative(service)
  const lives = lifeKeeper(service)
  const memory = memoryKeeper(service)
  const bans = chatBans(service)
  const stickers = ownStickers(service)

  const routes = new Hono<AuthEnv>()
  routes.use('*', loggedIn)
  /** Loads the character named in the path. Applied per route, since other families share this prefix. */
  const its = createMiddleware<AuthEnv>(async (c, next) => {
    // The search stays within the account, so somebody else's character gives the same 404 as one
    // that doesn't exist.
    const character = records.findCharacter(c.get('account'), c.req.param('slug') ?? '')
    if (!character) return c.json({ success: false, error: '没有这个角色' }, 404)
    c.set('character', character)
    await next()
  })

  routes.get('/:slug/history', its, (c) => {
    const character = c.get('character')
    const { limit, before } = c.req.query()
    // A missing, unreadable or zero limit gives 50; -3 becomes 1, 2.7 becomes 2 and 999 becomes
    // 200.
    const count = clamp(Math.floor(Number(limit)) || PAGE, 1, LARGEST_PAGE)
    // The private chat keeps its own history and treats everything returned here as the agent's messages
    if (character.kind === 'agent')
      return c.json(history.pushed(character.id, count).map((row) => ({ ...messageOf(row), id: row.at })))
    // A border that can't be read becomes place 0, which no message is older than, so the page is
    // empty.
    const rows = before
      ? history.before(character.id, history.placeOf(character.id, before) ?? 0, count)
      : history.latest(character.id, count)
    // Lists ask for the last message only; the open conversation asks without a number
    const latest = rows.at(-1)
    // The comparison keeps the mark from moving back, and saves a write when nothing new was read.
    if (!limit && !before && latest && latest.at > character.readUntil)
      records.change(character.id, { read_until: latest.at })
    return c.json(rows.map(messageOf))
  })

  routes.post('/:slug/send', its, async (c) => {
    const body = await checkedBody(c, Send)
    const { message, search, images, lib_images, type, audio, duration, asr } = body
    const pictures = [...lib_images, ...images]
    // Pictures alone make a message, spaces alone don't.
    if (!message.trim() && pictures.length === 0)
      return c.json({ success: false, error: '还没有写内容' }, 400)
    const character = c.get('character')
    const ban = bans.banFor(character.account, message)
    // Answered before the turn is accepted, so a message under a ban is neither stored nor
    // charged.
    if (ban) return c.json({ type: 'safety_intervention', reply: '', safety: ban })
    // The client's own id is what makes a message that is sent again the same turn. Requests
    // without one fall back to an id taken from the request.
    const id = body.client_msg_id || requestId(c)
    const accepted = conversation.accept(character, {
      id,
      text: message,
      search,
      extras: {
        images: pictures.length ? pictures : undefined,
        stickers: stickers.labelsFor(character.account, body.sticker_id, pictures),
        replyTo: body.reply_to,
        ...(type === 'voice' && { type, audio, duration, asr: asr ?? message }),
      },
    })
    // Too few credits: the turn was not accepted, so no answer may be asked for.
    if (!accepted.done) {
      const { need, credits } = accepted
      const shortfall: Shortfall = { error: TOO_FEW_CREDITS, need, credits }
      return c.json({ success: false, ...shortfall }, 403)
    }
    try {
      const sections = body.music_context ? [{ title: '音乐', text: body.music_context }] : undefined
      const fallback = songTalk(message, body.music_context)
      return c.json(await conversation.answer(character.id, id, { sections, fallback }))
    } catch (failure) {
      // Only a failure of the model becomes a reply that the user can read. Other errors are
      // passed on.
      if (failure instanceof ModelFailure) return c.json({ success: false, error: failure.message }, 502)
      throw failure
    }
  })

  /** `unsent`: the ids of messages that the asking device keeps itself until they are answered. */
  routes.get('/:slug/pending', its, (c) => {
    // Without the parameter this stays undefined, which says nothing about what the device keeps.
    // 'cv-1,cv-9' gives two ids.
    const kept = c.req.query('unsent')?.split(',')
    return c.json({ content: conversation.pending(c.get('character').id, kept) ?? '' })
  })
  routes.get('/:slug/followup', its, async (c) => c.json(await unprompted.followUp(c.get('character'))))
  /** `value` is for readers that know no `affinity` yet. */
  routes.get('/:slug/relationship', its, (c) => {
    const { affinity } = lives.relationship(c.get('account'), c.get('character').key)
    return c.json({ success: true, affinity, value: affinity })
  })
  routes.post('/:slug/suggest', its, (c) =>
    c.json({ suggestions: conversation.suggestions(c.get('character')) }),
  )

  routes.post('/:slug/search', its, async (c) => {
    const body = await checkedBody(c, Search)
    return c.json(body.q ? history.search(c.get('character').id, body.q, FOUND).map(messageOf) : [])
  })

  /** The messages older than the page that the plain history request returns. */
  routes.get('/:slug/archived', its, (c) => {
    const { id } = c.get('character')
    // Rows come oldest first, so this is the oldest of the latest 50. Of 120 messages, the 70
    // before it are the archive; with 50 or fewer it is empty.
    const recent = history.latest(id, PAGE)[0]
    return c.json(recent ? history.before(id, recent.at, LARGEST_PAGE).map(messageOf) : [])
  })

  routes.post('/:slug/clear', its, async (c) => {
    await eraseCharacter(service, c.get('character'), 'chat')
    return c.json({ success: true })
  })

  /** Rewrites the last thing that the user said. */
  routes.post('/:slug/edit', its, async (c) => {
    const body = await checkedBody(c, Edit)
    const { id } = c.get('character')
    const last = history.lastOf(id, 'user')
    if (!last) return c.json({ success: false, error: '没有可以修改的消息' }, 404)
    // What was learnt from the old words is dropped before the new ones are heard, because both
    // belong to the same place in the conversation.
    store.transaction(() => {
      history.rewrite(id, last.at, body.content, { ...extrasOf(last), edited: true })
      known.forget(id, last.at)
      conversation.listen(c.get('character'), last.at, body.content)
    })
    return c.json({ success: true, ts: stampOf(last.at) })
  })

  // Earlier clients send a picture's removal to the first path, too
  routes.on('POST', ['/:slug/delete', '/:slug/delete/picture'], its, async (c) => {
    const body = await checkedBody(c, Message)
    const { id } = c.get('character')
    // Clients hold stamps in more than one form; this turns them into the place that the store
    // uses. An unknown stamp ends in a 404, like a wrong role.
    const at = history.placeOf(id, body.ts)
    const message = at === undefined ? undefined : history.find(id, at)
    if (!message || message.role !== body.role) {
      return c.json({ success: false, error: '这条消息不在记录里了' }, 404)
    }
    // There is no rest when no picture was named or when nothing would remain of the message. Then
    // the whole message is deleted below.
    const rest = body.picture && withoutPicture(message, body.picture)
    if (rest) {
      history.rewrite(id, message.at, rest.content, rest.extras)
      return c.json({ success: true })
    }
    store.transaction(() => {
      // Withdraws only the turn that this message began. If its answer is still being written, the
      // user gets no reply and the price back.
      conversation.withdraw(c.get('character'), (at) => at === message.at)
      store.use(sharedMessages).remove(id, message.at)
      recordings.remove(c.get('character'), extrasOf(message).audio)
      known.forget(id, message.at)
      // Only what the user said is noted as forgotten, not the words of the character.
      if (message.role === 'user') store.use(forgottenMemories).add(c.get('account'), message.content, now())
    })
    return c.json({ success: true })
  })

  /** The character forgets an exchange that the user took back. */
  routes.post('/:slug/memory/remove', its, async (c) => {
    const body = await checkedBody(c, Exchange)
    memory.forget(c.get('character'), body.text, body.assistant_text)
    return c.json({ success: true })
  })

  routes.get('/:slug/export', its, (c) => {
    const character = c.get('character')
    const text = streamOf(conversationAsText(store, character, now()))
    return sendFile(c, 'chat.txt', `与${character.name}的聊天记录.txt`, text)
  })

  routes.get('/:slug/intro', its, (c) => {
    const result = store.use(intros).of(c.get('character').id)
    // Before the first meeting there is no result, and spreading undefined adds nothing, so the
    // reply is just done: false.
    return c.json({ done: result !== undefined, ...result })
  })
  routes.post('/:slug/intro', its, async (c) => {
    const body = await checkedBody(c, Intro)
    store.use(intros).record(c.get('character').id, body, now())
    return c.json({ success: true })
  })

  routes.get('/:slug/auto-read', its, (c) => c.json({ auto_read: c.get('character').autoRead }))
  routes.post('/:slug/auto-read', its, async (c) => {
    const body = await checkedBody(c, AutoRead)
    const { id } = c.get('character')
    records.change(id, { auto_read: body.auto_read ? 1 : 0 })
    // On QQ the voice goes with the app's setting, or it would go on costing credits
    const bound = store.use(channels)
    // A character can be bound to several channels. Those of another kind keep their own choice.
    for (const channel of bound.boundTo(id))
      if (channel.kind === 'qq') bound.change(channel.id, { speaks: null })
    return c.json({ success: true })
  })

  return routes
}
