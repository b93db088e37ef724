import { Hono } from 'hono'
import { inviteRewards } from '../../../contract/money/credits.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { localTime } from '../../store/localTime.ts'
import { credits } from '../../store/money/credits.ts'
import { gifts, INVITEE_NOTE } from '../../store/money/gifts.ts'
import { invitations } from '../../store/money/invitations.ts'

/** Whose code was typed at a registration; undefined when none was. A wrong one refuses, so that it can be corrected. */
export function inviterOf({ store }: Service, typed: string, registering?: number) {
  const code = typed.trim().toUpperCase()
  if (!code) return undefined
  const inviter = store.use(invitations).ownerOf(code)
  if (inviter === undefined || inviter === registering) throw new Refusal(400, '邀请码无效，请检查或留空')
  return inviter
}

/** Call it within the registration's transaction. */
export function rewardInvitation({ store, now }: Service, inviter: number, invitee: number, phone: string) {
  // A friend who deletes the account and registers again isn't rewarded twice, whoever's code it is
  if (!store.use(gifts).isNewcomer(invitee)) return
  const money = store.use(credits)
  const records = store.use(invitations)
  records.add(inviter, `${phone.slice(0, 3)}****${phone.slice(-4)}`, now())
  money.give(inviter, inviteRewards.inviter, { category: 'invite', note: '邀请好友注册' }, now())
  money.give(invitee, inviteRewards.invitee, { category: 'invite', note: INVITEE_NOTE }, now())
}

export function invites({ store }: Service) {
  const records = store.use(invitations)
  return new Hono<{ Variables: { account: number } }>()
    .get('/invite/my-code', loggedIn, (c) => {
      const account = c.get('account')
      return c.json({ invite_code: records.codeOf(account), invited_count: records.list(account).length })
    })
    .get('/invite/stats', loggedIn, (c) => {
      const invitees = records
        .list(c.get('account'))
        .map(({ invitee, created_at }) => ({ username: invitee, time: localTime(created_at) }))
      return c.json({ invitees })
    })
}
