// The memory books, as the page lists them and as prompts get them. Both read the same rows, so they cannot disagree.
import type { AgentMemory, UserMemory } from '../../../contract/characters/memories.ts'
import type { Service } from '../../service.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { type Fact, facts, type Learnt, type SharedFact } from '../../store/chats/facts.ts'
import { forgottenMemories } from '../../store/chats/forgottenMemories.ts'
import { digestOf, entriesOfMemory, entryOfLine, memoryBooks } from '../../store/chats/memoryBooks.ts'
import { localTime } from '../../store/localTime.ts'
import { factsIn } from '../../writer/facts.ts'
import { factWords } from '../../writer/factWords.ts'
import { factLabels } from '../../writer/prompt.ts'
import type { PromptSection } from '../../writer/scene.ts'
import { notesByRoom } from './memoryText.ts'

const isFact = <Some extends Learnt>(learnt: Some): learnt is Some & Fact => learnt.kind !== 'note'

/** The notes that are searched for facts at each reply; a model reads the others in their own section. */
const MOST_READ_NOTES = 50

const wordsOf = ({ kind, value }: Learnt) => factWords[kind](value)
const factId = ({ character_id, kind, value }: SharedFact) =>
  `f${digestOf(`${character_id}/${kind}/${value}`)}`
const dated = (moment: number) => ({ date: localTime(moment), created_at: localTime(moment) })
const latestFirst = (one: AgentMemory, other: AgentMemory) => (other.date ?? '').localeCompare(one.date ?? '')

/** The number of the note with this id; 0 when the id is of another kind. */
export const noteNumber = (id: string) => Number(/^n(\d{1,15})$/.exec(id)?.[1] ?? 0)

export function books({ store, now }: Service) {
  const records = store.use(characters)
  const known = store.use(facts)
  const kept = store.use(memoryBooks)
  const forgotten = store.use(forgottenMemories)

  return {
    shared(account: number): UserMemory[] {
      const writers = new Map(records.list(account).map((character) => [character.id, character]))
      const written = kept.notes(account).map(({ id, source_type, content, written_at }) => ({
        id: `n${id}`,
        content,
        ...dated(written_at),
        source_type,
        tag: source_type === 'manual' ? '我添加' : '共同记忆',
      }))
      const learnt = known.shared(account).map((fact) => ({
        id: factId(fact),
        content: wordsOf(fact),
        ...dated(fact.at / 1000),
        source_type: 'agent',
        source_agent: writers.get(fact.character_id)?.key,
        source_agent_name: writers.get(fact.character_id)?.name,
        tag: isFact(fact) ? factLabels[fact.kind] : '聊天里提到',
      }))
      return [...written, ...learnt].sort(latestFirst)
    },

    removeShared(account: number, id: string): boolean {
      const fact = known.shared(account).find((one) => factId(one) === id)
      if (!fact) {
        const note = kept.notes(account).find((one) => one.id === noteNumber(id))
        if (note) forgotten.add(account, note.content, now())
        return kept.removeNote(account, noteNumber(id))
      }
      known.remove(fact.character_id, fact)
      forgotten.add(account, wordsOf(fact), now())
      return true
    },

    /** The lines of its memory text, and what it learnt while it wasn't allowed to write in the shared book. */
    own({ id, memory, createdAt }: StoredCharacter): AgentMemory[] {
      const dates = kept.lineDates(id)
      const moments = new Map<string, number>()
      for (const entry of entriesOfMemory(memory).reverse())
        moments.set(entry, dates.get(digestOf(entry)) ?? createdAt)
      for (const fact of known.unshared(id)) moments.set(wordsOf(fact), fact.at / 1000)
      return [...moments]
        .map(([content, moment]) => ({ id: digestOf(content), content, ...dated(moment) }))
        .sort(latestFirst)
    },

    removeOwn({ id, account, memory }: StoredCharacter, entry: string): boolean {
      const lines = memory.split('\n')
      const left = lines.filter((line) => digestOf(entryOfLine(line)) !== entry)
      const gone = lines.map(entryOfLine).find((line) => digestOf(line) === entry)
      const learnt = known.unshared(id).filter((fact) => digestOf(wordsOf(fact)) === entry)
      store.transaction(() => {
        records.change(id, { memory: left.join('\n') })
        for (const fact of learnt) known.remove(id, fact)
        for (const words of [gone ?? [], learnt.map(wordsOf)].flat()) forgotten.add(account, words, now())
      })
      return left.length < lines.length || learnt.length > 0
    },

    /** The facts that a character knows of the user from both books, latest first. Notes stand in its memory text. */
    factsFor({ id, account }: Pick<StoredCharacter, 'id' | 'account'>): Fact[] {
      const own = known.unshared(id).filter(isFact)
      if (kept.levelOf(id) === 'none') return own
      const noted = kept
        .notes(account)
        .slice(0, MOST_READ_NOTES)
        .flatMap(({ content, written_at }) =>
          factsIn(content, written_at).map((fact) => ({ ...fact, at: written_at * 1000 })),
        )
      const all = [...own, ...known.shared(account).filter(isFact), ...noted].sort(
        (one, other) => other.at - one.at,
      )
      const seen = new Set<string>()
      return all.filter((fact) => !seen.has(wordsOf(fact)) && seen.add(wordsOf(fact)))
    },
  }
}

/** The notes of the shared book, for a character that may read it. */
export function notesSection(
  { store }: Service,
  { account, characterKey }: { account: number; characterKey: string },
): PromptSection | undefined {
  const kept = store.use(memoryBooks)
  const notes = kept.notes(account)
  const character = notes.length > 0 && store.use(characters).findCharacter(account, characterKey)
  if (!character || kept.levelOf(character.id) === 'none') return undefined
  return {
    title: '对方写下的关于自己的事（其中的“我”是对方）',
    text: notesByRoom(notes)
      .shown.map(({ content }) => `- ${content.replaceAll('\n', ' ')}`)
      .join('\n'),
  }
}
