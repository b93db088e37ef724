import { ModelFailure } from '../../engines/engines.ts'
import type { Service } from '../../service.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { facts } from '../../store/chats/facts.ts'
import { forgottenMemories, saySame } from '../../store/chats/forgottenMemories.ts'
import { entryOfLine, memoryBooks } from '../../store/chats/memoryBooks.ts'
import { messages } from '../../store/chats/messages.ts'
import { unreadTurns } from '../../store/chats/unreadTurns.ts'
import { factsIn } from '../../writer/facts.ts'
import { factWords } from '../../writer/factWords.ts'
import { digests } from '../memories/digest.ts'
import { toldMemories } from '../memories/toldMemories.ts'

/** The most messages read in one extraction. */
const MOST_MESSAGES = 300
/** Without a model nobody picks out what matters, so only a short text is taken. */
const MOST_LINES = 40
const LONGEST_LINE = 160

/** The lines that the client puts above the text of each picked file. */
const FILE_HEADINGS = /^--- 来自文件: .* ---$/gm

const personaPreview = ({ persona }: StoredCharacter) => persona.slice(0, 200)

/** The lines that the memory doesn't hold yet. */
function fresh(memory: string, lines: string[]): string[] {
  const known = new Set(memory.split('\n').map(entryOfLine))
  return [...new Set(lines.map(entryOfLine))].filter((line) => line.length > 1 && !known.has(line))
}

/** Adds to what a character remembers of its user. */
export function memoryKeeper(service: Service) {
  const { store, now } = service
  const records = store.use(characters)
  const history = store.use(messages)
  const known = store.use(facts)
  const digest = digests(service)

  function add({ id }: StoredCharacter, lines: string[]) {
    // Read again: the memory may have changed while a model was at work
    const memory = records.byId(id)?.memory ?? ''
    const added = fresh(memory, lines).map((line) => `- ${line.slice(0, LONGEST_LINE)}`)
    if (added.length) records.change(id, { memory: [memory.trimEnd(), ...added].filter(Boolean).join('\n') })
    if (added.length) store.use(memoryBooks).dateNewLines(id, memory, added.join('\n'), now())
    return added.join('\n')
  }

  /** How many messages an extraction would go through, a thousand at most. */
  const waiting = ({ id, extractedUntil }: StoredCharacter) => history.countAfter(id, extractedUntil, 1000)

  async function guarded<T>(work: () => Promise<T>): Promise<T | { error: string }> {
    try {
      return await work()
    } catch (failure) {
      if (failure instanceof ModelFailure) return { error: failure.message }
      throw failure
    }
  }

  return {
    supplement: (character: StoredCharacter, content: string) =>
      guarded(async () => {
        const { account } = character
        const isRead = digest.isPossible(account)
        const longest = digest.longestText(account)
        if (isRead && content.length > longest)
          return { error: `一次最多读 ${longest} 个字，这里有 ${content.length} 个，请分几次补充` }
        const lines = isRead
          ? await digest.ofText(account, content)
          : content
              .replace(FILE_HEADINGS, '')
              .split(/\n+|(?<=[。！？])/)
              .filter((line) => line.trim())
        if (!isRead && lines.length > MOST_LINES)
          return { error: `一次最多记 ${MOST_LINES} 句，这里有 ${lines.length} 句，请挑要紧的补充` }
        if (lines.length === 0) return { error: '没有从这些内容里整理出可以记住的事' }
        return {
          memory_preview: add(character, lines) || '这些内容已经在记忆里了',
          persona_preview: personaPreview(character),
        }
      }),

    /** Goes through the messages that came since the last time. */
    extract: (character: StoredCharacter) =>
      guarded(async () => {
        const rows = digest.readable(
          character.account,
          history.after(character.id, character.extractedUntil, MOST_MESSAGES),
        )
        const last = rows.at(-1)
        if (!last) return { new_count: 0, memory_preview: '', persona_preview: '' }
        const lines = digest.isPossible(character.account)
          ? toldMemories(
              service,
              character,
              await digest.ofTalk(character.account, rows, character.memory.split('\n')),
              rows,
            ).map(({ content }) => content)
          : known
              .of(character.id)
              .filter(({ at, kind }) => at > character.extractedUntil && at <= last.at && kind !== 'plan')
              .map(({ kind, value }) => factWords[kind](value))
        const memory_preview = add(character, lines)
        records.change(character.id, { extracted_until: last.at })
        if (history.countAfter(character.id, last.at, 1) === 0) store.use(unreadTurns).drop(character.id)
        return { new_count: rows.length, memory_preview, persona_preview: personaPreview(character) }
      }),

    /**
     * Takes an exchange back out: its words, and what was learnt from them alone. Only whole lines go, since a short
     * word stands in many memories.
     */
    forget({ id, account }: StoredCharacter, text: string, answer: string) {
      // A reply that is taken back alone comes as both, and what the user said still stands
      if (text !== answer) store.use(forgottenMemories).add(account, text, now())
      for (const note of known.of(id).filter(({ kind }) => kind === 'note')) {
        const source = history.find(id, note.at)
        if (source ? source.content === text : saySame(text, note.value)) known.remove(id, note)
      }
      const stillKnown = new Set(known.of(id).map(({ kind, value }) => factWords[kind](value)))
      const told = factsIn(text, now()).map(({ kind, value }) => factWords[kind](value))
      const gone = new Set(
        [...`${text}\n${answer}`.split('\n'), ...told.filter((words) => !stillKnown.has(words))]
          .map((line) => entryOfLine(line).slice(0, LONGEST_LINE))
          .filter(Boolean),
      )
      const lines = (records.byId(id)?.memory ?? '')
        .split('\n')
        .filter((line) => !gone.has(entryOfLine(line)))
      records.change(id, { memory: lines.join('\n') })
    },

    waiting,
  }
}
