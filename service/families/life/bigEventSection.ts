import type { Service } from '../../service.ts'
import type { PromptSection } from '../../writer/scene.ts'
import { lifeKeeper } from './keeper.ts'

/** The event whose card stands in the chat of the two. Groups and messengers hear of it, too, and have no card. */
export function bigEventSection(
  service: Service,
  { account, characterKey }: { account: number; characterKey: string },
): PromptSection | undefined {
  const event = lifeKeeper(service).pendingEvent(account, characterKey)
  if (!event) return
  const { title, description, status, user_choice, choices } = event
  const ways = choices.map(({ label }) => `「${label}」`).join('或')
  const state =
    status === 'in_progress'
      ? `对方替你拿了主意：「${user_choice}」。你照做了，事情正在进行。`
      : `你拿不定主意，在等对方的意见。App 里你和对方两人的聊天中有一张卡片，对方可以在上面选${ways}，也可以直接和你说。对方说了想法，你就认真回应；卡片上还没选，所以不要说事情已经办了。`
  return { title: '你眼下的大事', text: `${title}：${description}\n${state}` }
}
