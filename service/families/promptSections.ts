import type { Service } from '../service.ts'
import type { Line, PromptSection } from '../writer/scene.ts'
import { presentsSection } from './coins/presentsSection.ts'
import { bigEventSection } from './life/bigEventSection.ts'
import { notesSection } from './memories/books.ts'
import { momentsSection } from './moments/momentsSection.ts'
import { weatherSection } from './privateChat/weather.ts'
import { gamesSection } from './textGames/statistics.ts'
import { birthdaySection } from './user/birthdaySection.ts'

/** The reply for which a prompt is being put together. */
interface PromptContext {
  account: number
  /** A skill's slug or an agent's id. */
  characterKey: string
  /** The conversation, oldest first. */
  lines: Line[]
}

type SectionSource = (service: Service, context: PromptContext) => PromptSection | undefined

/** What other features tell a character before it replies, in every kind of chat: one entry for each. */
const sources: SectionSource[] = [
  notesSection,
  bigEventSection,
  weatherSection,
  presentsSection,
  momentsSection,
  gamesSection,
  birthdaySection,
]

export const promptSections = (service: Service, context: PromptContext): PromptSection[] =>
  sources.flatMap((source) => source(service, context) ?? [])
