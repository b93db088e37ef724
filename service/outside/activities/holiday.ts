/*
 * Shows a holiday activity with the account's progress for today, and hands out its gift as a chat
 * card or credits. Progress is today's chat usage against `chat_goal`; gifts taken are claim rows
 * for the activity and the day. The GET route only reports whether a claim would pass, and the
 * POST route checks everything again before it pays.
 */
import { Hono } from 'hono'
import { loggedIn } from '../../guards/authentication.ts'
import { Refusal } from '../../guards/refusal.ts'
import { cardBag } from '../../money/cardBag.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { chatKinds, usage } from '../../store/accounts/usage.ts'
import { activityClaims } from '../../store/activities/activityClaims.ts'
import { type ActivityEnv, activityBooks, timeStatusOf } from './books.ts'

const subjectOf = (activity: string) => `holiday:${activity}`

/** Holiday activities: a gift on each of their days, for whoever has chatted enough on that day. */
export function holidays(service: Service) {
  const books = activityBooks(service)
  const claims = service.store.use(activityClaims)
  const pay = paidWork(service)
  const chatsToday = (account: number) => service.store.use(usage).today(account, chatKinds, service.now())

  return new Hono<ActivityEnv>()
    .get('/:id/holiday', loggedIn, (c) => {
      const activity = books.find(c.req.param('id'), 'holiday')
      const { id, config, chat_goal } = activity
      // Capped at the goal, so that 14 chats with a goal of 10 show as 10 / 10, and equality below
      // means the goal is reached. A goal of 0 is met at once and shows no progress text.
      const chats = Math.min(chat_goal, chatsToday(c.get('account')))
      const claimed = claims.countOn(c.get('account'), subjectOf(id), books.today())
      // `find` also returns activities that haven't started or have ended, so the time has to be
      // checked here for `can_claim`.
      const isRunning = timeStatusOf(activity, service.now()) === 'running'
      const claim = {
        can_claim: isRunning && chats === chat_goal && claimed < config.claim_limit,
        claimed_today: claimed,
        progress: chat_goal ? `今天和角色聊 ${chat_goal} 句话（${chats} / ${chat_goal}）` : '',
      }
      return c.json({ success: true, activity: { id }, config, claim })
    })
    .post('/:id/holiday/claim', loggedIn, (c) =>
      pay.once(c, () => {
        const account = c.get('account')
        const { id, title, config, chat_goal } = books.running(c.req.param('id'), 'holiday')
        const { reward_type, reward_amount = 0, shelf_days, claim_limit } = config
        if (chatsToday(account) < chat_goal) throw new Refusal(409, '条件未达成')
        // `claim_limit` is the number of gifts per day: with 2, a third claim on the same day is
        // refused. The chat goal is checked first, so a refusal there takes no claim.
        if (!claims.take(account, subjectOf(id), books.today(), claim_limit))
          throw new Refusal(409, '今天已经领取过了')
        // Any reward type other than `chatcard` is paid out as credits.
        if (reward_type === 'chatcard')
          cardBag(service).grant(account, {
            days: reward_amount,
            shelfDays: shelf_days,
            source: 'admin',
            occasion: `${subjectOf(id)} ${books.today()}`,
          })
        else pay.give(account, reward_amount, { category: 'other', note: title })
        books.join(account, id)
        return { success: true, reward_type, reward_amount }
      }),
    )
}
