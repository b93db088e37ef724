/*
 * Carries a character's big event from a chance opening, through the user's choice, to its end by
 * countdown. turningOn counts a running event down or draws a new one through openTurning, which
 * copies only the choice labels. decide then finds the full choice again by the stored theme index
 * and the label. None of them changes the life it is given: the new values are returned for the
 * caller to keep.
 */
import { addEvents, filled, type Life, money, type Random, within } from './lifeState.ts'
import { turnings } from './worlds.ts'

/** A running big event ends by itself; a new one comes about every ten days. */
export function turningOn(life: Life, lived: number, random: Random): Life['turning'] {
  const { turning } = life
  if (turning) {
    // A missing days_left counts as 1 and ends the event at this call. From 4, three calls leave
    // 3, 2 and 1, and the fourth returns null.
    const left = (turning.days_left ?? 1) - 1
    return left > 0 ? { ...turning, days_left: left } : null
  }
  if (lived < 4 || random() > 0.14) return null
  return openTurning(life, Math.floor(random() * turnings.length), random)
}

export function openTurning(life: Life, theme: number, random: Random): Life['turning'] {
  const chosen = turnings[theme]
  if (!chosen) return null
  return {
    theme,
    title: chosen.title,
    description: filled(chosen.description, life, random),
    status: 'pending',
    days_left: 4,
    choices: chosen.choices.map(({ label }) => ({ label })),
  }
}

/** The user has decided. Undefined when no such choice is open. */
export function decide(
  life: Life,
  label: string,
  day: string,
  random: Random,
): { life: Life; outcome: string } | undefined {
  const { turning } = life
  const choice = turnings[turning?.theme ?? -1]?.choices.find((one) => one.label === label)
  // Once a choice is made the status is in_progress, so a second call can't add its mood and money
  // again.
  if (!turning || turning.status === 'in_progress' || !choice) return undefined
  const outcome = filled(choice.outcome, life, random)
  return {
    outcome,
    life: {
      ...life,
      turning: { ...turning, status: 'in_progress', user_choice: label, days_left: 3 },
      mood: { ...life.mood, level: within(life.mood.level + choice.mood) },
      wallet: choice.money
        ? { ...life.wallet, balance: life.wallet.balance + money(choice.money * life.wallet.monthly_income) }
        : life.wallet,
      events: addEvents(life, {
        id: `turning-${day}`,
        date: day,
        title: turning.title,
        description: turning.description,
        sentiment: choice.mood >= 0 ? 'positive' : 'neutral',
        type: 'big',
        status: 'resolved',
        outcome,
      }),
      timeline: [
        ...life.timeline,
        {
          id: `turning-${day}`,
          date: day,
          category: 'other',
          emoji: '🍃',
          title: turning.title,
          description: outcome,
        },
      ],
    },
  }
}
