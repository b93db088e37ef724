import { LONGEST_CALL_TURN, LONGEST_READING } from '../../../contract/chat/speech.ts'
import { voicePrices } from '../../../contract/money/prices.ts'
import { Refusal } from '../../guards/refusal.ts'

/** Slower than any voice speaks. */
const MS_PER_CHARACTER = 350
/** The pause between two bubbles of one reply, and a little more. */
const READING_GAP_MS = 3000
const CALL_TURN_KEPT_MS = 10 * 60_000

interface Tally {
  characters: number
  paid: number
  openUntil: number
}

interface Booking {
  price: number
  /** For speech that was refused or failed: the next sentence is billed in its place. */
  undo: () => void
}

/** Clients ask for speech sentence by sentence, but prices hold for a whole reading or call turn: this adds them up. */
export function speechMeter(now: () => number) {
  const tallies = new Map<string, Tally>()

  function tallyOf(key: string): Tally {
    for (const [old, { openUntil }] of tallies) if (openUntil < now()) tallies.delete(old)
    const tally = tallies.get(key) ?? { characters: 0, paid: 0, openUntil: now() }
    tallies.set(key, tally)
    return tally
  }

  function book(tally: Tally, characters: number, due: number): Booking {
    const price = Math.max(0, due - tally.paid)
    tally.characters += characters
    tally.paid += price
    return {
      price,
      undo() {
        tally.characters -= characters
        tally.paid -= price
      },
    }
  }

  return {
    /** A sentence requested while the earlier ones are still playing belongs to the same reading. */
    reading(speaker: string, characters: number): Booking {
      const tally = tallyOf(`reading ${speaker}`)
      const heardUntil = Math.max(now(), tally.openUntil - READING_GAP_MS)
      tally.openUntil = heardUntil + characters * MS_PER_CHARACTER + READING_GAP_MS
      const readings = Math.ceil((tally.characters + characters) / LONGEST_READING)
      return book(tally, characters, readings * voicePrices.reading)
    },

    /** A turn is charged for every started hundred characters. */
    callTurn(turn: string, characters: number): Booking {
      const tally = tallyOf(`call ${turn}`)
      const total = tally.characters + characters
      if (total > LONGEST_CALL_TURN) throw new Refusal(400, `单轮最多合成 ${LONGEST_CALL_TURN} 字`)
      tally.openUntil = now() + CALL_TURN_KEPT_MS
      return book(tally, characters, Math.ceil(total / 100) * voicePrices.call)
    },
  }
}
