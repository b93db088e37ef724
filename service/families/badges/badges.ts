/*
 * Serves the wall of badges for the logged-in account, worked out anew on each request and written
 * nowhere. One half compares the account's counters with the goals in accountBadges: each counter
 * becomes a history by day, and the first day at the goal dates the badge. The other half merges
 * what the characters' lives have achieved into one entry per catalogue item. Both lists are
 * joined, locked hidden badges lose their texts, and the statistics are counted from the result.
 */
import { Hono } from 'hono'
import { type Achievement, countBadges } from '../../../contract/play/badges.ts'
import { loggedIn } from '../../guards/authentication.ts'
import type { Service } from '../../service.ts'
import { achievementCatalogue } from '../../simulation/achievements.ts'
import { chatKinds, usage } from '../../store/accounts/usage.ts'
import { characters } from '../../store/characters/characters.ts'
import { localDay } from '../../store/localTime.ts'
import { checkins } from '../../store/money/checkins.ts'
import { invitations } from '../../store/money/invitations.ts'
import { lifeKeeper } from '../life/keeper.ts'
import { accountBadges, type Counter } from './accountBadges.ts'

/** What a counter stood at on the days on which it changed, oldest first. */
type History = { day: string; count: number }[]

/**
 * Turns the amounts of single days into running totals, so 2, 0, 3 become 2, 2, 5. The steps have
 * to come oldest first, or a total would be put on the wrong day.
 */
function addedUp(steps: History): History {
  let sum = 0
  return steps.map(({ day, count }) => {
    sum += count
    return { day, count: sum }
  })
}

/**
 * Most counters are summed over time. The streak and the turns of a single day stay as they are,
 * because their goals are about one day's value and not a total.
 */
function historiesOf({ store }: Service, account: number): Record<Counter, History> {
  const { days } = store.use(usage)
  const signed = store.use(checkins).all(account)
  const chats = days(account, chatKinds)
  // Turned round because addedUp needs the oldest first.
  const invited = store.use(invitations).list(account).toReversed()
  return {
    streak: signed.map(({ day, streak }) => ({ day, count: streak })),
    repairs: addedUp(signed.map(({ day, is_repair }) => ({ day, count: is_repair }))),
    checkinCredits: addedUp(signed.map(({ day, reward }) => ({ day, count: reward }))),
    chatDays: addedUp(chats.map(({ day }) => ({ day, count: 1 }))),
    turns: addedUp(chats),
    mostTurnsInADay: chats,
    groupTurns: addedUp(days(account, 'group_chat')),
    gifts: addedUp(days(account, 'gift')),
    pictures: addedUp(days(account, 'picture')),
    voice: addedUp(days(account, 'voice')),
    games: addedUp(days(account, 'game')),
    invitations: addedUp(invited.map(({ created_at }) => ({ day: localDay(created_at), count: 1 }))),
  }
}

/** Read from the counters each time, so a badge bears the day on which it was earned and not the day it was seen. */
function badgesOfAccount(service: Service, account: number): Achievement[] {
  const histories = historiesOf(service, account)
  return accountBadges.map(({ counter, goal, level, hidden = false, ...badge }) => {
    const history = histories[counter]
    // The first day at or above the goal counts. With gifts adding up to 12, 21 and 30, the badge
    // for 20 bears the day of the 21, and its progress shows 20 and not 30. A streak that breaks
    // later doesn't take the badge away, since the whole history is searched.
    const reached = history.find(({ count }) => count >= goal)
    return {
      ...badge,
      id: `${counter}-${goal}`,
      scope: 'global',
      hidden,
      unlocked: reached !== undefined,
      unlocked_at: reached?.day,
      progress_cur: reached ? goal : history.at(-1)?.count || undefined,
      progress_max: goal,
      level_name: level,
      chars: [],
    }
  })
}

/** The achievements of all the characters' lives, merged: unlocked if any character has it, with the best progress. */
function badgesOfLives(service: Service, account: number): Achievement[] {
  const keeper = lifeKeeper(service)
  const ofAllLives = service.store
    .use(characters)
    .list(account)
    .flatMap(({ key }) => keeper.earnable(account, key).map((one) => ({ ...one, key })))

  // Starts from the catalogue and not from the lives, so an achievement is listed, locked, even
  // when the account has no characters.
  return achievementCatalogue.map(({ id, name, description, category, hidden, level_name, max_progress }) => {
    const tries = ofAllLives.filter((one) => one.id === id)
    const earned = tries.filter(({ unlocked }) => unlocked)
    // The date is the earliest among the characters that have it. The 0 in the maximum covers an
    // empty list, which would otherwise give minus infinity, and a progress of 0 is left out.
    return {
      id: `life-${id}`,
      name,
      description,
      category,
      scope: 'character',
      hidden,
      unlocked: earned.length > 0,
      unlocked_at: earned.flatMap(({ unlocked_at }) => unlocked_at ?? []).toSorted()[0],
      progress_cur: Math.max(0, ...tries.map(({ progress }) => progress)) || undefined,
      progress_max: max_progress,
      level_name,
      chars: earned.map(({ key }) => key),
    }
  })
}

/**
 * The entry itself stays in the list, so a hidden badge is still passed to countBadges before it
 * is earned.
 */
const keptSecret = (badge: Achievement): Achievement =>
  badge.hidden && !badge.unlocked ? { ...badge, name: '', description: '', progress_cur: undefined } : badge

export function badges(service: Service) {
  return new Hono<{ Variables: { account: number } }>().get('/wall', loggedIn, (c) => {
    const account = c.get('account')
    const achievements = [...badgesOfAccount(service, account), ...badgesOfLives(service, account)].map(
      keptSecret,
    )
    return c.json({ success: true, achievements, stats: countBadges(achievements) })
  })
}
