/*
 * Turns the stored results of finished games into the user's statistics and into a section for the
 * character's prompt. `statisticsOf` reads all results of an account once and runs `tally` over
 * the whole list and over its parts by game and by character. `gamesSection` asks the store for
 * the counts of one character instead. Neither changes anything.
 */
import { type AiGameStats, textGames } from '../../../contract/play/textGames.ts'
import type { Service } from '../../service.ts'
import { characters } from '../../store/characters/characters.ts'
import { type GameResult, textGameRecords } from '../../store/games/textGames.ts'
import { localTime } from '../../store/localTime.ts'
import type { PromptSection } from '../../writer/scene.ts'

const HISTORY_LENGTH = 20

/**
 * The rate is a whole percentage, so 2 wins out of 3 give 67. No games give 0 rather than a
 * division by zero.
 */
function tally(results: GameResult[]) {
  const played = results.length
  const won = results.filter(({ is_won }) => is_won).length
  return { played, won, rate: played > 0 ? Math.round((100 * won) / played) : 0 }
}

export function statisticsOf({ store }: Service, account: number): AiGameStats {
  const results = store.use(textGameRecords).results(account)
  const partners = store.use(characters).list(account)
  let streak = 0
  let best = 0
  // Walks from the end of the list to its start, so `streak` is left with the run that includes
  // `results[0]`. This relies on the newest result coming first, as does the history below. Wins
  // listed as 1, 1, 0, 1 give a streak of 2.
  for (const { is_won } of results.toReversed()) {
    streak = is_won ? streak + 1 : 0
    best = Math.max(best, streak)
  }
  return {
    total: tally(results),
    streak,
    best_streak: best,
    games: textGames.map(({ id, name }) => ({
      id,
      name,
      ...tally(results.filter(({ game }) => game === id)),
    })),
    by_agent: partners
      .map(({ id, key, name }) => ({
        agent_id: key,
        name,
        ...tally(results.filter((one) => one.character_id === id)),
      }))
      .filter(({ played }) => played > 0),
    history: results
      .slice(0, HISTORY_LENGTH)
      .map(({ game, character_id, title, review, is_won, ended_at }) => ({
        game_type: game,
        agent_id: partners.find(({ id }) => id === character_id)?.key ?? '',
        title,
        review,
        won: is_won === 1,
        ts_str: localTime(ended_at).slice(0, -':00'.length),
      })),
  }
}

/** Every finished game, won or lost, makes the character a little fonder of the user in all their chats. */
export function gamesSection(
  { store }: Service,
  { account, characterKey }: { account: number; characterKey: string },
): PromptSection | undefined {
  // An unknown character or one without finished games gets no section at all, rather than one
  // that speaks of 0 games.
  const character = store.use(characters).findCharacter(account, characterKey)
  if (!character) return
  const { played, won } = store.use(textGameRecords).playedWith(character.id)
  if (played === 0) return
  return {
    title: '一起玩过的游戏',
    text: `你们一起玩过 ${played} 局文字游戏，对方赢了 ${won} 局。不论输赢，每一局都让你对对方多了一点好感。`,
  }
}
