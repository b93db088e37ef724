import type { Service } from '../service.ts'
import { contextTiers, tierCatalogue } from '../store/accounts/contextTiers.ts'
import type { StoredCharacter } from '../store/characters/characters.ts'
import { cardBag } from './cardBag.ts'
import type { Bill } from './paidWork.ts'

/** Where a turn is taken. Its kind is also the ledger's category and the scope of a chat card. */
export type ChatPlace =
  | { kind: 'chat'; slug: string; name: string }
  | { kind: 'agent'; id: string; name: string }
  | { kind: 'group'; name: string }

export const chatPlaceOf = ({ kind, key, name }: StoredCharacter): ChatPlace =>
  kind === 'agent' ? { kind, id: key, name } : { kind: 'chat', slug: key, name }

const notes = { chat: '主聊', agent: '私聊', group: '群聊' }

/** Groups have no tier of their own. */
function tierKey(place: ChatPlace) {
  if (place.kind === 'chat') return place.slug
  return place.kind === 'agent' ? `agent_${place.id}` : undefined
}

/** The context tier that holds in a chat: the rounds that go into the prompt, and the list price. */
export const contextTierOf = ({ store }: Service, account: number, place: ChatPlace) =>
  tierCatalogue[store.use(contextTiers).of(account, tierKey(place))]

/** What one turn costs. All three chats ask here, so that whatever makes chatting free is decided once. */
export function chatTurnBill(service: Service, account: number, place: ChatPlace): Bill {
  const price = cardBag(service).covers(account, place.kind)
    ? 0
    : contextTierOf(service, account, place).price
  return { price, category: place.kind, note: notes[place.kind], role: place.name }
}
