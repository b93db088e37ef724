/*
 * Turns one reply request into a stream of members' answers. Bans, empty groups and missing
 * credits are dealt with before any answer is written; after that `turns` hands out members one by
 * one, `write` streams an answer, and the payment step bills it. All turns share the room: a
 * finished answer is added to it, so the next speaker sees it. `lastSpeaker` also links the turns,
 * as it tells whether anybody has answered yet and whom the next round puts last.
 */
import type { Context } from 'hono'
import { type GroupChatStreamEvent, NO_CREDITS } from '../../../contract/chat/groupChat.ts'
import { type Shortfall, TOO_FEW_CREDITS } from '../../../contract/money/moneyReplies.ts'
import { sendDataLines } from '../../dataLines.ts'
import { ModelFailure } from '../../engines/engines.ts'
import { Refusal } from '../../guards/refusal.ts'
import { chatTurnBill, contextTierOf } from '../../money/chatTurn.ts'
import { paidWork } from '../../money/paidWork.ts'
import { seededRandom } from '../../random.ts'
import type { Service } from '../../service.ts'
import { usage } from '../../store/accounts/usage.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { forgottenMemories } from '../../store/chats/forgottenMemories.ts'
import { spoken } from '../../writer/bubbles.ts'
import { countPictures } from '../../writer/markup.ts'
import { interventionFor } from '../../writer/safety.ts'
import { ownLines } from '../../writer/signature.ts'
import { replyWriter, type WritingOptions } from '../../writer/writer.ts'
import { conversations } from '../chat/conversations.ts'
import { lifeKeeper } from '../life/keeper.ts'
import { chatBans } from '../safety/chatBans.ts'
import type { ReplyRequest } from './requests.ts'
import { amongMembers, directionFor, openRoom } from './room.ts'
import { answerersOf, occasionOf, roundOf } from './speakers.ts'

type Send = (event: GroupChatStreamEvent) => void

/** Answers reply requests as streams: one member after another, each answer paid for by itself. */
export function groupReplies(service: Service) {
  const { store, now } = service
  const records = store.use(characters)
  const conversation = conversations(service)
  const writer = replyWriter(service)
  const pay = paidWork(service)

  return (c: Context, account: number, body: ReplyRequest) => {
    const { message } = body
    const ban = chatBans(service).banFor(account, message)
    if (ban) return sendDataLines(c, async (send: Send) => send({ type: 'safety_intervention', ...ban }))

    const room = openRoom(service, account, body.agents, body.history)
    const { members } = room
    if (members.length === 0) throw new Refusal(404, '群里没有可以回复的成员')
    const occasion = occasionOf(message, body.history)
    // For a red packet or a present nothing is added, because the card is already the last line of
    // the history.
    if (occasion.kind === 'message') room.add({ type: 'user', text: message, quoted: body.quoted })
    if (occasion.kind === 'join') room.add({ type: 'system', text: message })

    // A user in distress is answered even without credits, by a single member
    const intervention = occasion.kind === 'message' ? interventionFor(message) : undefined
    // The zero price has to be spread last, so that it replaces the regular one.
    const billOf = (name: string) => ({
      ...chatTurnBill(service, account, { kind: 'group', name }),
      ...(intervention && { price: 0 }),
    })
    // Only one answer has to be affordable here; the later ones are billed in their turn.
    const need = billOf('').price
    const credits = pay.balance(account)
    if (credits < need) {
      const shortfall: Shortfall = { error: TOO_FEW_CREDITS, need, credits }
      return c.json({ success: false, ...shortfall }, 403)
    }

    const random = seededRandom(`${body.groupId}/${now()}`)
    // An id that isn't in the room leaves the choice to `answerersOf`.
    const mentioned = members.find(({ key }) => key === body.mentionedAgentId)
    const answerers = mentioned ? [mentioned] : answerersOf(members, occasion, random)
    const rounds = body.aiDialogueEnabled && !intervention ? body.aiDialogueRounds : 0
    const askedAt = now()
    let lastSpeaker = 0

    /** With the first answer the user's message is counted and, unless it was taken back, added to every member's memory. */
    function noteMessage() {
      // Runs before the current answer's speaker is stored in `lastSpeaker`, so 0 means that this
      // is the first answer. Storing it earlier would skip both the count and the memory.
      if (lastSpeaker || occasion.kind !== 'message') return
      store.use(usage).count(account, 'group_chat', now())
      if (store.use(forgottenMemories).isTakenBack(account, message, askedAt)) return
      for (const { id } of members) if (records.byId(id)) conversation.remember(id, now() * 1000, message)
    }

    /** Each member in speaking order, with what it is to do. */
    function* turns(): Generator<[StoredCharacter, WritingOptions]> {
      for (const member of intervention ? answerers.slice(0, 1) : answerers)
        yield [member, directionFor(occasion, message, member, members)]
      for (let round = 0; round < rounds; round++) {
        // The generator advances only as turns are taken, so each round sees the members that
        // still exist and the latest speaker. A mention and 2 rounds of 3 members give 1 + 2 × 3 =
        // 7 turns.
        const present = members.filter(({ id }) => records.byId(id))
        for (const member of roundOf(present, lastSpeaker, random)) yield [member, amongMembers]
      }
    }

    async function write(
      character: StoredCharacter,
      options: WritingOptions & { isAmongMembers: boolean },
      send: Send,
    ) {
      const { key, name } = character
      send({
        type: 'routing',
        message: `${name} 正在输入…`,
        isAmongMembers: options.isAmongMembers || undefined,
      })
      send({ type: 'agent', agentId: key, agentName: name })
      // Built only when the member's turn comes, so it holds the answers given earlier in this
      // request.
      const scene = room.sceneOf(character)
      scene.rounds = contextTierOf(service, account, { kind: 'group', name }).rounds
      let written = ''
      for await (const content of writer.reply(account, scene, options)) {
        written += content
        send({ type: 'content', content })
      }
      // A reader who left may have cut the text short; stopping here keeps the fragment from
      // passing as a whole answer.
      options.signal?.throwIfAborted()
      const text = ownLines(spoken(written), scene)
      // Nothing left to show counts as a failure, so no `agent_done` is sent and the answer is not
      // added to the room.
      if (!text) throw new ModelFailure('模型没有给出回答，请重试')
      send({ type: 'agent_done', fullReply: text })
      if (intervention) send({ type: 'safety_intervention', ...intervention })
      return text
    }

    return pay.streamParts<GroupChatStreamEvent>(c, async (part, sendNotice, reader) => {
      for (const [member, direction] of turns()) {
        if (reader.aborted) return
        // Read again because a member can be deleted while others speak; its turn is then skipped
        // without a bill.
        const character = records.byId(member.id)
        if (!character) continue
        const outcome = await part(billOf(character.name), async (send, signal) => {
          // Compared by identity, so `turns` must hand on the `amongMembers` object itself and not
          // a copy.
          const isAmongMembers = direction === amongMembers
          const options = { ...direction, purpose: 'group-chat', signal, isAmongMembers }
          const text = await write(character, options, send)
          // These effects are returned to the payment step and not carried out here, so an answer
          // that fails in `write` leaves no trace in memory, usage or the room.
          return () => {
            noteMessage()
            store.use(usage).count(account, 'picture', now(), countPictures(text))
            room.add({ type: 'agent', text, agentId: character.key })
          }
        })
        if (!outcome)
          return sendNotice({ type: 'error', error: '积分不足，大家先聊到这里', code: NO_CREDITS })
        lastSpeaker = character.id
        // Only direct answers count as a chat with the member, not the talk among members.
        if (direction !== amongMembers && records.byId(character.id))
          lifeKeeper(service).chatted(account, character.key)
      }
      // Still 0 when each chosen member was deleted before its turn.
      if (!lastSpeaker) throw new Refusal(404, '群里没有可以回复的成员')
    })
  }
}
