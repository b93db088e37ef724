import type { SkillMessage } from '../../contract/chat/chat.ts'
import { minutesAndSeconds } from '../kit/time.ts'
import { type FakeRequest, fakeService } from '../testing/fakeService.ts'
import { mountScreen } from '../testing/mountScreen.ts'
import ChatView from './ChatView.vue'

/** The fake service for tests of the screen: answers by the last part of their path, all others with an empty record. */
export function chatService(answers: Record<string, (request: FakeRequest) => unknown>) {
  const routes = Object.entries(answers).map(([name, answer]) => [`*/${name}`, answer])
  const service = fakeService({ '*': {}, '*/list': { agents: [] }, ...Object.fromEntries(routes) })
  return { ...service, bodies: (name: string) => service.bodies(`*/${name}`) }
}

/** Opens the screen and lets it load. */
export async function openChat(slug = '小满') {
  const mounted = await mountScreen(ChatView, { props: { slug } })
  const { screen } = mounted
  return {
    ...mounted,
    /** The bubbles' texts, from top to bottom. */
    bubbles: () => screen.findAll('.bubble').map((bubble) => bubble.text()),
    write: async (text: string) => {
      await screen.find('textarea').setValue(text)
      const send = screen.find('.send') // With a blank input the plus button replaces the send button
      if (send.exists()) await send.trigger('click')
    },
  }
}

let second = 0
/** A message as the service keeps it, each a second after the one before. */
export function kept(role: string, content: string, more: Partial<SkillMessage> = {}): SkillMessage {
  const clock = minutesAndSeconds(++second, 2).replace(':', '')
  return { role, content, ts: `20260105_21${clock}_000000`, ...more }
}
