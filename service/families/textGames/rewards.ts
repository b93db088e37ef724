import { textGamePrices } from '../../../contract/money/prices.ts'
import { textGames } from '../../../contract/play/textGames.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { usage } from '../../store/accounts/usage.ts'
import { bonds } from '../../store/characters/bonds.ts'
import type { StoredCharacter } from '../../store/characters/characterRecord.ts'
import { type StoredGame, textGameRecords } from '../../store/games/textGames.ts'
import { credits } from '../../store/money/credits.ts'
import { dayStart } from '../../time.ts'
import { type Ending, entryOf, type Message } from './game.ts'

/** What a finished game brings: credits for a win, and a little affinity either way. */
export function gameRewards(service: Service) {
  const { store } = service
  const records = store.use(textGameRecords)
  const pay = paidWork(service)

  /** Played well, some games pay more than they cost, so a day's winnings have an end. */
  function leftToWin(account: number) {
    const won = store.use(credits).netSince(account, dayStart(service.now()), {
      category: 'game',
      notes: textGames.map(({ name }) => name),
    })
    return Math.max(0, textGamePrices.mostWonInADay - won)
  }

  /** Pays what a win is worth, records the result and gives its card. Runs in the transaction of the last move. */
  return function settle(
    { account_id: account, game }: StoredGame,
    character: StoredCharacter,
    spent: number,
    { won, bonus = 0, puzzle, record, card }: Ending,
    winReward: number,
  ): Message {
    const reward = won ? winReward + bonus : 0
    const prize = puzzle && records.isRevealed(account, puzzle) ? Math.min(reward, spent) : reward
    const points = Math.min(prize, leftToWin(account))
    if (puzzle) records.reveal(account, puzzle)
    const note = `${entryOf(textGames, game).name} 获胜`
    if (points > 0) pay.give(account, points, { category: 'game', note, role: character.name })
    const now = service.now()
    records.addResult(account, {
      ...record,
      game,
      character_id: character.id,
      is_won: Number(won),
      ended_at: now,
    })
    store.use(usage).count(account, 'game', now)
    store.use(bonds).grow(account, character.key, 1, now) // Won or lost
    const { mostWonInADay } = textGamePrices
    const hook =
      points < prize
        ? `今天玩文字游戏净赚的积分到了 ${mostWonInADay} 的上限，这局应得 ${prize}，实得 ${points}。明天再来赢。`
        : card.hook
    return { ...card, hook, type: 'result', game, won, points, spent }
  }
}
