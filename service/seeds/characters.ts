/*
 * Gives an account its characters from people.ts, each with an avatar and, if asked, a past. Both
 * exported seeders go through `seedPeople`, which writes everything in one transaction. `tellPast`
 * then turns the script in `pastDays` into dated messages, and stores facts and read marks along
 * the way.
 */
import { officialSlug } from '../../contract/characters/slugs.ts'
import type { Service } from '../service.ts'
import { characterPictures } from '../store/characters/characterPictures.ts'
import { skills } from '../store/characters/skills.ts'
import { facts } from '../store/chats/facts.ts'
import { messageCounts } from '../store/chats/messageCounts.ts'
import { messages } from '../store/chats/messages.ts'
import { DAY_MS, MINUTE_MS } from '../time.ts'
import { factsIn } from '../writer/facts.ts'
import { pastDays } from './history.ts'
import { tellLongConversation } from './longConversation.ts'
import { people } from './people.ts'

/** The avatars that are pictures, as data addresses. */
export const portraits = import.meta.glob<string>('./portraits/*.{png,webp}', {
  query: '?inline',
  import: 'default',
  eager: true,
})

/** The characters that a new account finds; with `history` also the last few days with them. */
export const seedCharacters = (service: Service, account: number, { history }: { history: boolean }) =>
  seedPeople(service, account, people, history)

/** The one character that an account always has, also after a reset. */
export const seedOfficialCharacter = (service: Service, account: number) =>
  seedPeople(
    service,
    account,
    people.filter(({ slug }) => slug === officialSlug),
    false,
  )

function seedPeople(service: Service, account: number, chosen: typeof people, history: boolean) {
  const { store, now } = service
  const records = store.use(skills)
  const pictures = store.use(characterPictures)
  store.transaction(() => {
    for (const { slug, portrait, fields } of chosen) {
      const metAt = history ? now() - 5 * DAY_MS : now()
      const skill = records.add(account, slug, fields, metAt)
      // Without an id there is nothing to attach an avatar or messages to, so the rest is skipped.
      if (skill === undefined) continue
      // A portrait is a data address, and the picture is the base64 text after the comma. An
      // unknown portrait gives no bytes, and the character is left without an avatar picture.
      const [, bytes] = portraits[`./portraits/${portrait}`]?.split(',') ?? []
      if (bytes) pictures.add(account, slug, 'avatar', Buffer.from(bytes, 'base64'), now())
      if (!history) continue
      // Comes before the recent days, as its last message lies a little over a week back.
      if (slug === '顾砚') tellLongConversation(service, skill, service.settings.longConversation)
      tellPast(service, skill, pastDays[slug] ?? '')
      store.use(messageCounts).markSeeded(skill)
    }
  })
}

/** Puts a conversation into the past, written as in `pastDays`. */
function tellPast({ store, now }: Service, skill: number, text: string) {
  const past = store.use(messages)
  let moment = now()
  let isRead = true
  for (const line of text.split('\n').filter(Boolean)) {
    const [, days, hours, minutes] = /^@(\d+) (\d+):(\d+)$/.exec(line) ?? []
    if (days) {
      const date = new Date(now())
      date.setDate(date.getDate() - Number(days))
      moment = date.setHours(Number(hours), Number(minutes), 0, 0)
    } else if (line === '---') isRead = false
    else {
      const isUser = line.startsWith('> ')
      const content = isUser ? line.slice(2) : line
      const at = past.add(skill, isUser ? 'user' : 'assistant', content, {}, moment)
      if (isUser) for (const fact of factsIn(content, moment)) store.use(facts).add(skill, { ...fact, at })
      // Moves along with each message until `---`, so what follows that line stays unread.
      if (isRead) store.use(skills).change(skill, { read_until: at })
      // Half a minute plus 0.9 seconds a character: after a message of 20 characters the next one
      // comes 48 seconds later.
      moment += MINUTE_MS / 2 + content.length * 900
    }
  }
}
