/*
 * Builds the prompt section that lists up to five of the character's latest presents, each with
 * its local day, and ends with an instruction on how to react to new and older ones.
 */
import type { Service } from '../../service.ts'
import { characterRows } from '../../store/characters/characterRows.ts'
import { presents } from '../../store/chats/presents.ts'
import { localDay } from '../../store/localTime.ts'
import type { PromptSection } from '../../writer/scene.ts'

const REMEMBERED = 5

/** Reminds a character of the latest presents, also when their cards have left the prompt's window. */
export function presentsSection(
  { store }: Service,
  { account, characterKey }: { account: number; characterKey: string },
): PromptSection | undefined {
  const character = store.use(characterRows).idOf(account, characterKey)
  // A character without a stored row is treated like one without presents: both return undefined
  // instead of a section with an empty list.
  const latest = character === undefined ? [] : store.use(presents).latest(character, REMEMBERED)
  if (latest.length === 0) return
  const lines = latest.map(({ description, created_at }) => `- ${localDay(created_at)} ${description}`)
  return {
    title: '对方送给你的东西',
    text: [...lines, '刚收到的，按你的性格回应；以前的，聊到了再提。'].join('\n'),
  }
}
