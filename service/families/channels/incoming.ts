/*
 * Registers the two handlers through which a messenger hands over incoming texts and lapsed
 * logins. A text is matched to its channel by address, counted, and then goes either to the
 * control panel or to the character's conversation, whose reply leaves through outgoing. The
 * handlers return no answer to the messenger: replies, refusals and notices are sent as messages
 * of their own, while the channel's record keeps the counters and events.
 */
import { randomUUID } from 'node:crypto'
import { PANEL_WORD } from '../../../contract/account/channels.ts'
import { bulkWork } from '../../bulkWork.ts'
import { ModelFailure } from '../../engines/engines.ts'
import type { Service } from '../../service.ts'
import type { StoredCharacter } from '../../store/characters/characters.ts'
import { type Channel, channels } from '../../store/chats/channels.ts'
import { helpText, interventionFor } from '../../writer/safety.ts'
import { logFailure } from '../../wrongSetting.ts'
import { conversations } from '../chat/conversations.ts'
import { chatBans } from '../safety/chatBans.ts'
import { bindings } from './bindings.ts'
import { controlPanel } from './controlPanel.ts'
import { outgoing } from './outgoing.ts'

const messengerSection = {
  title: '聊天软件',
  text: '对方正在聊天软件里给你发消息，那里只能收到文字。',
}

/** Answers what arrives from the messenger, as turns of the character's own conversation. */
export function answerChannels(service: Service) {
  const { store, now } = service
  const records = store.use(channels)
  const bound = bindings(service)
  const out = outgoing(service)
  const panel = controlPanel(service)
  const conversation = conversations(service)

  async function refuse(channel: Channel, reason: string, notice: string) {
    out.noteUnanswered(channel, reason, notice)
    await out.tell(channel, notice)
  }

  async function takeTurn(channel: Channel, role: StoredCharacter, text: string) {
    // The same id joins the two steps: accept takes the message in, and answer then writes the
    // reply to it. When accept isn't done, the user is told about the credits and no reply is
    // asked for.
    const id = `${channel.kind}-${randomUUID()}`
    if (!conversation.accept(role, { id, text, search: false, extras: {} }).done)
      return refuse(channel, 'quota', '积分不足，请到 App 里充值后再聊。')
    const { reply } = await conversation.answer(role.id, id, {
      purpose: 'channel',
      sections: [messengerSection],
      isTextOnly: true,
    })
    // An empty reply is only noted; unlike a refusal, it sends the user nothing.
    if (!reply) return out.noteUnanswered(channel, 'empty')
    await out.reply(channel, role, reply)
  }

  async function answer(channel: Channel, text: string) {
    const role = bound.roleOf(channel)
    if (!role) return refuse(channel, 'no_role', `还没选角色。发「${PANEL_WORD}」或回 App 里选一个。`)
    const ban = chatBans(service).banFor(role.account, text)
    if (ban) return refuse(channel, 'safety', `${ban.title}：${ban.text}`)
    try {
      await takeTurn(channel, role, text)
    } catch (failure) {
      // A ModelFailure stays out of the log, but whatever failed, the user is asked to send the
      // message again.
      if (!(failure instanceof ModelFailure)) logFailure('A messenger could not be answered:', failure)
      await refuse(channel, 'empty', '没生成出回复，请再发一次。')
    }
  }

  async function received(address: string, text: string) {
    // No login comes with it, so the guard that holds back the account's other writes doesn't see it
    const account = records.boundAt(address)?.account_id
    if (account !== undefined) await store.use(bulkWork).ended(account)
    const channel = records.boundAt(address) // A deletion may have ended the binding
    if (!channel) return
    records.countReceived(channel.id)
    records.note(channel.id, { kind: 'in', ok: true, who: channel.peer }, now())
    // On a paused channel the message is still counted and noted, but neither an answer, a menu
    // nor a help text goes out.
    if (channel.is_paused) return

    // Somebody in distress is heard by the character, also while the panel is open
    const help = interventionFor(text)
    // The panel gives undefined while it is closed, unless the text is the word that opens it, and
    // the text then goes on to the character.
    const menu = help ? undefined : panel(channel, text)
    if (menu) await out.tell(channel, menu)
    else await answer(channel, text)
    if (help) await out.tell(channel, helpText(help))
  }

  // The address stays bound, yet outgoing sends nothing through the channel while is_lapsed is
  // set.
  function lapsed(address: string) {
    const channel = records.boundAt(address)
    if (!channel) return
    records.change(channel.id, { is_lapsed: 1 })
    records.note(channel.id, { kind: 'state', ok: false, reason: 'relogin' }, now())
  }

  bound.messenger.listen({ received, lapsed })
}
