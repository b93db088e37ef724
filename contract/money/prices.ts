// What everything costs, in credits. The service charges these numbers and the client's texts name them. What stands in
// a catalogue (gifts, dishes, the mall, draws, claw machines) has its price in its own record, which the client is sent.

/** A turn of a chat, by memory tier. */
export const turnPrices = { free: 2, standard: 4, advanced: 6, pro: 8 }
/** For a private message with pictures, on top of its turn. */
export const PICTURE_SURCHARGE = 2

export const voicePrices = {
  /** A reply that is read aloud, for every started `LONGEST_READING` characters. */
  reading: 3,
  /** The speech of a call, for every started 100 characters of a turn; the turn itself is charged like any other. */
  call: 2,
  clone: 10,
  slot: 5,
  /** Rewriting the description of a voice, where a model is configured. */
  description: 1,
}

/** A day of what a character does in the background. */
export const dailyPrices = { moments: 15, life: 32, proactive: 10 }

/** Having a character's persona written from one line. */
export const PERSONA_PRICE = 2
/** What an author may ask for a published character. Half of it is the author's. */
export const plazaPrices = [0, 3] as const
export const authorShare = (price: number) => price / 2

export const storyPrices = {
  turn: 2,
  props: { candle: 10, sand: 6, dice: 4, hint: 4, ward: 5 },
}

export const textGamePrices = {
  opening: 2,
  /** The opening of a simulated life, by whose life it is. */
  lifeOpening: { me: 3, ta: 5, together: 8 },
  move: 1,
  /** The most that an account wins in a day beyond what its games have cost on that day. */
  mostWonInADay: 50,
}

/** A food costs one or two points. */
export const petPrices = { revive: 680, timewind: 480, foodPoint: 20 }

/** One backup by hand, or membership for good. */
export const backupPrices = { manual: 10, member: 50 }

/** Mending a streak of check-ins. */
export const REPAIR_COST = 5
