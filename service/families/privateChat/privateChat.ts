import { Hono } from 'hono'
import * as v from 'valibot'
import type { CopiedMessage } from '../../../contract/chat/privateChat.ts'
import { bulkWork } from '../../bulkWork.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checked, checkedBody, checkedQuery } from '../../guards/checkedBody.ts'
import { pictureEnding, pictureKind } from '../../guards/pictures.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { characters } from '../../store/characters/characters.ts'
import { messages } from '../../store/chats/messages.ts'
import { sharedMessages } from '../../store/chats/sharedMessages.ts'
import { files } from '../../store/files.ts'
import { conversations } from '../chat/conversations.ts'
import { noPicture, uploadedPicture } from '../image/uploadedPicture.ts'
import { breathe } from '../imports/breathe.ts'
import { parseSliced } from '../imports/readers/slicedJson.ts'
import { streamOf } from '../sendFile.ts'
import { agentMemory } from './agentMemory.ts'
import { ChatRequest, LATEST_TIME, MessageId, privateReplies, Quote, Role } from './replies.ts'

const agentId = v.pipe(v.string(), v.minLength(1), v.maxLength(200))
const Time = v.pipe(v.number(), v.minValue(0), v.maxValue(LATEST_TIME), v.transform(Math.floor))
const Digits = v.optional(v.pipe(v.string(), v.regex(/^\d{1,16}$/), v.transform(Number)), '0')
const Asked = v.object({ agentId })
/** `sum` is that of the device's messages before `from`, a time or a place. A device without any asks for the `whole`. */
const AskedHistory = v.object({ agentId, whole: v.optional(v.string()), sum: Digits, from: Digits })
/** A place counts microseconds, so that it is greater than any time. */
const isTime = (named: number) => named <= LATEST_TIME
const Copied = v.object({
  role: Role,
  content: v.string(),
  id: v.optional(MessageId),
  ts: Time,
  images: v.optional(v.array(v.string())),
  replyTo: v.fallback(v.optional(Quote), undefined),
  instead: v.optional(v.array(MessageId)),
})
/** The messages may be tens of thousands, and are parsed and checked one by one, with pauses. */
const Import = v.object({
  agentId,
  messages: v.array(v.unknown()),
  /** By their times, or by their ids, which come beside these or in their place. */
  removed: v.optional(v.array(MessageId), []),
  removed_ids: v.optional(v.array(MessageId)),
  cleared: v.optional(MessageId),
})
const Exchange = v.object({
  agentId,
  text: v.optional(v.string(), ''),
  assistant_text: v.optional(v.string(), ''),
})

/** `{ ...head, messages }`, written page by page while other requests are served. */
async function* historyAsJson(head: object, pages: Iterable<CopiedMessage[]>) {
  yield `${JSON.stringify(head).slice(0, -1)},"messages":[`
  let separator = ''
  for (const page of pages) {
    yield separator + JSON.stringify(page).slice(1, -1)
    separator = ','
    await breathe()
  }
  yield ']}'
}

/** The one-to-one chat with an agent: replies, the copy of its history, its pictures and what the agent remembers. */
export function privateChat(service: Service) {
  const { store, now } = service
  const records = store.use(characters)
  const shared = store.use(sharedMessages)
  const conversation = conversations(service)
  const memory = agentMemory(service)
  const reply = privateReplies(service)
  const routes = new Hono<{ Variables: { account: number } }>()

  function agentOf(account: number, id: string) {
    const character = records.findCharacter(account, id)
    if (!character) throw new Refusal(404, '没有这个角色')
    return character
  }

  // The agent's record may hold its pictures as data addresses
  routes.post('/private_chat', loggedIn, async (c) =>
    reply(c, c.get('account'), await checkedBody(c, ChatRequest, { large: true })),
  )

  // A chat can also be held with an agent that isn't stored; it has no copy here
  routes.get('/history', loggedIn, (c) => {
    const { agentId, whole, sum, from } = checkedQuery(c, AskedHistory)
    const character = records.findCharacter(c.get('account'), agentId)
    if (character?.kind !== 'agent') return c.json({ messages: [] })
    const [latest] = store.use(messages).pushed(character.id, 1)
    if (latest && latest.at > character.readUntil) records.change(character.id, { read_until: latest.at })
    // The beginning of a long chat isn't sent again while both sides have the same messages in it
    const place = isTime(from) ? from * 1000 : from
    const head = {
      from: place && shared.sumBefore(character.id, place) === sum ? place : 0,
      isWriting: conversation.isWriting(character.id),
    }
    const body = historyAsJson(head, shared.pages(character.id, head.from, whole === '1'))
    return c.body(streamOf(body), 200, { 'content-type': 'application/json' })
  })
  routes.post('/history/import', loggedIn, async (c) => {
    const body = await checkedBody(c, Import, { large: true, parse: parseSliced })
    const character = records.findCharacter(c.get('account'), body.agentId)
    const messages: CopiedMessage[] = []
    for (const message of body.messages) {
      const { id, ...told } = checked(Copied, message)
      const placeOf = () => shared.placeOf(character?.id ?? 0, told, messages.at(-1)?.id)
      messages.push({ ...told, id: id ?? placeOf() })
      await breathe()
    }
    if (character?.kind !== 'agent') return c.json({ success: true, refused: [] })
    const { removed_ids, cleared = 0 } = body
    const removed =
      removed_ids ?? body.removed.flatMap((at) => (isTime(at) ? shared.placesAt(character.id, at) : at))
    const removesReply = !removed_ids && body.removed.some(isTime)
    // Nobody waits for an answer to a message that was taken back
    conversation.withdraw(character, (at) => at <= cleared || removed.includes(at))
    const refused = await store.use(bulkWork).run(character.account, async () => {
      const steps = shared.take(character.id, { messages, removed, cleared, removesReply })
      for (;;) {
        const step = steps.next()
        if (step.done) return step.value
        await breathe()
      }
    })
    return c.json({ success: true, refused })
  })

  routes.post('/upload_image', loggedIn, async (c) => {
    const bytes = await uploadedPicture(c, 'image')
    const type = bytes && pictureKind(bytes)?.type
    if (!bytes || !type) return c.json(noPicture, 400)
    const account = c.get('account')
    // The picture goes with the chat that it is sent in
    const character = records.findCharacter(account, c.req.query('agentId') ?? '')?.id
    const id = store.use(files).add(account, { purpose: 'uploaded', type, bytes, character }, now())
    return c.json({ url: `/api/image/uploaded/${id}.${pictureEnding(type)}` })
  })

  routes.get('/memory', loggedIn, (c) => {
    const character = agentOf(c.get('account'), checkedQuery(c, Asked).agentId)
    return c.json({ memories: memory.list(character) })
  })
  routes.delete('/memory', loggedIn, (c) => {
    memory.clear(agentOf(c.get('account'), checkedQuery(c, Asked).agentId))
    return c.json({ success: true })
  })
  routes.post('/memory/remove', loggedIn, async (c) => {
    const body = await checkedBody(c, Exchange)
    const character = agentOf(c.get('account'), body.agentId)
    memory.remove(character, body.text, body.assistant_text)
    return c.json({ success: true })
  })

  return routes
}
