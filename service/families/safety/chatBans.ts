import type { SafetyIntervention } from '../../../contract/chat/chat.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { type Ban, safetyRecords } from '../../store/chats/safety.ts'
import { DAY_MS } from '../../time.ts'
import { interventionFor } from '../../writer/safety.ts'
import { isForbidden } from './forbidden.ts'

/** The first and second ban within a day; every further one is the longest. */
const BAN_SECONDS = [60, 300]
const LONGEST_BAN_SECONDS = 1800
const APPEALS_A_DAY = 3

const noticeOf = ({ beganAt, expiresAt }: Pick<Ban, 'beganAt' | 'expiresAt'>): SafetyIntervention => ({
  level: 'high',
  title: '聊天已暂停',
  text: '你发送的内容违反了社区规则，这条消息没有发给对方，也没有扣积分。',
  next_text: '倒计时结束后可以继续聊天；再次违规，暂停的时间会变长。',
  banned: true,
  ban_duration: (expiresAt - beganAt) / 1000,
  expires_at: expiresAt / 1000,
})

/** One ban holds for all chats of an account. */
export function chatBans({ store, now }: Service) {
  const records = store.use(safetyRecords)
  const bansOfDay = (account: number) => records.bansSince(account, now() - DAY_MS)
  const isRunning = ({ expiresAt, appealedAt }: Ban) => appealedAt === null && expiresAt > now()

  return {
    /**
     * Asked before a user's message is stored or charged. A notice means that the message goes no further: the user is
     * banned, perhaps for this very text. Somebody in distress is always heard.
     */
    banFor(account: number, text: string): SafetyIntervention | undefined {
      if (interventionFor(text)) return
      const bans = bansOfDay(account)
      const running = bans.find(isRunning)
      if (running) return noticeOf(running)
      if (!isForbidden(text)) return
      const beganAt = now()
      const expiresAt = beganAt + (BAN_SECONDS[bans.length] ?? LONGEST_BAN_SECONDS) * 1000
      records.ban(account, beganAt, expiresAt)
      return noticeOf({ beganAt, expiresAt })
    },

    /** Lifts the running ban, if there is one. */
    appeal(account: number) {
      const bans = bansOfDay(account)
      const running = bans.find(isRunning)
      if (!running) return
      if (bans.filter(({ appealedAt }) => appealedAt !== null).length >= APPEALS_A_DAY) {
        throw new Refusal(403, '今天的申诉次数已用完，请等待封禁结束')
      }
      records.lift(running.id, now())
    },
  }
}
