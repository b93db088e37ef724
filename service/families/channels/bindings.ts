import type { ChannelKind, ChannelRole } from '../../../contract/account/channels.ts'
import { QQ_AGENT_PREFIX } from '../../../contract/account/channels.ts'
import { Refusal } from '../../guards/refusal.ts'
import { messengerStandIn } from '../../outside/messenger/standIn.ts'
import type { Service } from '../../service.ts'
import { type Login, logins } from '../../store/accounts/logins.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { type Channel, channels } from '../../store/chats/channels.ts'
import { replyWriter } from '../../writer/writer.ts'

/** On WeChat an agent goes by its bare id, under which the client keeps its auto-read setting. */
export const slugOf = (kind: ChannelKind, { kind: type, key }: StoredCharacter) =>
  kind === 'qq' && type === 'agent' ? QQ_AGENT_PREFIX + key : key

/** The official character never speaks in a messenger, and on QQ only agents do. */
export const canSpeak = ({ kind }: Channel, role: StoredCharacter) =>
  kind === 'qq' ? role.kind === 'agent' : !role.isOfficial

export const speaks = (channel: Channel, role: StoredCharacter) =>
  canSpeak(channel, role) && Boolean(channel.speaks ?? role.autoRead)

export const isSplitLocked = ({ kind, address }: Channel, role?: StoredCharacter) =>
  kind === 'wechat' && address !== null && Boolean(role?.isOfficial)

/** What both channels share: who is bound, and which character answers. */
export function bindings(service: Service) {
  const { store, now } = service
  const records = store.use(channels)
  const people = store.use(characters)
  // The one place that chooses the messenger
  const { messenger } = messengerStandIn(service)

  const roleOf = ({ character_id }: Channel) =>
    character_id === null ? undefined : people.byId(character_id)

  return {
    messenger,
    roleOf,

    roles: (account: number, kind: ChannelKind) =>
      people.list(account).map(
        (role): ChannelRole => ({
          slug: slugOf(kind, role),
          name: role.name,
          official: role.isOfficial,
          type: role.kind === 'agent' ? 'agent' : 'rerev',
        }),
      ),

    chooseRole(channel: Channel, slug: string) {
      const role = people.list(channel.account_id).find((one) => slugOf(channel.kind, one) === slug)
      if (!role) throw new Refusal(404, '没有这个角色')
      records.change(channel.id, { character_id: role.id })
    },

    /** Until the user chooses, QQ follows the character's setting in the app. */
    splits(channel: Channel, role = roleOf(channel)) {
      if (isSplitLocked(channel, role)) return true
      if (channel.splits !== null) return channel.splits === 1
      return !(channel.kind === 'qq' && role && replyWriter(service).isUnsplit(role.account, role.key))
    },

    /** An earlier binding keeps working until the new code is confirmed. */
    beginLogin: ({ id, account_id: account }: Login, kind: ChannelKind, origin: string, expiresAt: number) =>
      messenger.beginLogin({
        account,
        kind,
        origin,
        expiresAt,
        onConfirmed(address, peer) {
          // Whoever was logged out meanwhile can't bind with a code from before
          if (!store.use(logins).byId(id, now())) return messenger.disconnect(address)
          const channel = records.of(account, kind)
          if (channel.address) messenger.disconnect(channel.address)
          records.change(channel.id, { address, peer, login_id: id, is_lapsed: 0, last_error: '' })
          records.note(channel.id, { kind: 'state', ok: true, detail: '绑定成功' }, now())
        },
      }),

    /** A messenger ends with the login that bound it, or an intruder would go on chatting on the owner's credits. */
    endWithLogins(account: number, hasEnded: (login: string | null) => boolean) {
      for (const { id, address, login_id, is_lapsed } of records.boundBy(account)) {
        if (!address || is_lapsed || !hasEnded(login_id)) continue
        messenger.disconnect(address)
        records.change(id, { is_lapsed: 1 })
        records.note(id, { kind: 'state', ok: false, reason: 'relogin' }, now())
      }
    },

    unbind: (channel: Channel, keepsHistory: boolean) =>
      store.transaction(() => {
        if (channel.address) messenger.disconnect(channel.address)
        records.change(channel.id, { address: null, peer: '', is_lapsed: 0, is_paused: 0, last_error: '' })
        if (!keepsHistory) records.clearHistory(channel.id)
      }),
  }
}
