import { addEvents, type Life, newest, within } from './lifeState.ts'

const MOOD_LIFT = 0.04

/** A gift, a meal or star coins from the user. */
export interface ReceivedPresent {
  id: string
  title: string
  description: string
  affinity: number
  /** What goes into the character's purse; a star coin is worth one unit of its world's money. */
  income: number
}

export function withPresent(
  life: Life,
  { id, title, description, income }: ReceivedPresent,
  date: string,
): Life {
  const { wallet, mood } = life
  const level = within(mood.level + MOOD_LIFT)
  const log = newest([...wallet.log, { date, type: 'income' as const, amount: income, note: title }], 120)
  return {
    ...life,
    mood: { ...mood, level, summary: description },
    wallet: income > 0 ? { ...wallet, balance: wallet.balance + income, log } : wallet,
    events: addEvents(life, {
      id,
      date,
      title,
      description,
      sentiment: 'positive',
      type: 'gift',
      status: 'resolved',
    }),
  }
}
