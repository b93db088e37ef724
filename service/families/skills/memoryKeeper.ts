import { engines, ModelFailure } from '../../engines/engines.ts'
import type { Service } from '../../service.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { facts } from '../../store/chats/facts.ts'
import { memoryBooks } from '../../store/chats/memoryBooks.ts'
import { messages } from '../../store/chats/messages.ts'
import { factsIn } from '../../writer/facts.ts'
import { factWords } from '../../writer/factWords.ts'

const DIGEST_MS = 100_000
/** The most text given to a model at once, and the most messages read in one extraction. */
const MAX_CHARACTERS = 24_000
const MOST_MESSAGES = 300
const MOST_LINES = 40
const LONGEST_LINE = 160

const digestPrompt =
  '从下面的内容里挑出值得长期记住的事实（喜好、经历、约定、重要的人和日子），合并重复的。每条一行，以“- ”开头，用“你”称呼用户、用“我”称呼角色，每条不超过五十个字，最多二十条。只输出这些行。'

/** The lines that the client puts above the text of each picked file. */
const FILE_HEADINGS = /^--- 来自文件: .* ---$/gm

const personaPreview = ({ persona }: StoredCharacter) => persona.slice(0, 200)

const bare = (line: string) => line.replace(/^\s*([-*·•]|\d+[.、])\s*/, '').trim()

/** The lines that the memory doesn't hold yet. */
function fresh(memory: string, lines: string[]): string[] {
  const known = new Set(memory.split('\n').map(bare))
  return [...new Set(lines.map(bare))]
    .filter((line) => line.length > 1 && !known.has(line))
    .slice(0, MOST_LINES)
}

/** Adds to what a character remembers of its user. */
export function memoryKeeper(service: Service) {
  const { store, now } = service
  const records = store.use(characters)
  const history = store.use(messages)
  const known = store.use(facts)
  const models = engines(service)

  /** The gist of a text by the configured model; undefined without one. */
  async function digest(account: number, text: string): Promise<string[] | undefined> {
    if (!models.isConfigured(account)) return
    const lines = await models.text({
      account,
      purpose: 'memory',
      messages: [
        { role: 'system', content: digestPrompt },
        { role: 'user', content: text.slice(-MAX_CHARACTERS) },
      ],
      temperature: 0.3,
      timeoutMs: DIGEST_MS,
    })
    return lines.split('\n').filter((line) => /^\s*[-*·•\d]/.test(line))
  }

  function add({ id }: StoredCharacter, lines: string[]) {
    // Read again: the memory may have changed while a model was at work
    const memory = records.byId(id)?.memory ?? ''
    const added = fresh(memory, lines).map((line) => `- ${line.slice(0, LONGEST_LINE)}`)
    if (added.length) records.change(id, { memory: [memory.trimEnd(), ...added].filter(Boolean).join('\n') })
    if (added.length) store.use(memoryBooks).dateNewLines(id, memory, added.join('\n'), now())
    return added.join('\n')
  }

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
        const lines =
          (await digest(character.account, content)) ??
          content.replace(FILE_HEADINGS, '').split(/\n+|(?<=[。！？])/)
        if (lines.length === 0) return { error: '没有从这些内容里整理出可以记住的事' }
        return {
          memory_preview: add(character, lines) || '这些内容已经在记忆里了',
          persona_preview: personaPreview(character),
        }
      }),

    /** Goes through the messages that came since the last time. */
    extract: (character: StoredCharacter) =>
      guarded(async () => {
        const rows = history.after(character.id, character.extractedUntil, MOST_MESSAGES)
        const last = rows.at(-1)
        if (!last) return { new_count: 0, memory_preview: '', persona_preview: '' }
        const spoken = rows
          .map(({ role, content }) => `${role === 'user' ? '用户' : '角色'}：${content}`)
          .join('\n')
        const told = known
          .of(character.id)
          .filter(({ at, kind }) => at > character.extractedUntil && at <= last.at && kind !== 'plan')
          .map(({ kind, value }) => factWords[kind](value))
        const memory_preview = add(character, (await digest(character.account, spoken)) ?? told)
        records.change(character.id, { extracted_until: last.at })
        return { new_count: rows.length, memory_preview, persona_preview: personaPreview(character) }
      }),

    /**
     * Takes an exchange back out: its words, and what was learnt from them alone. Only whole lines go, since a short
     * word stands in many memories.
     */
    forget({ id }: StoredCharacter, text: string, answer: string) {
      const stillKnown = new Set(known.of(id).map(({ kind, value }) => factWords[kind](value)))
      const told = factsIn(text, now()).map(({ kind, value }) => factWords[kind](value))
      const gone = new Set(
        [...`${text}\n${answer}`.split('\n'), ...told.filter((words) => !stillKnown.has(words))]
          .map((line) => bare(line).slice(0, LONGEST_LINE))
          .filter(Boolean),
      )
      const lines = (records.byId(id)?.memory ?? '').split('\n').filter((line) => !gone.has(bare(line)))
      records.change(id, { memory: lines.join('\n') })
    },

    /** How many messages an extraction would go through, a thousand at most. */
    waiting: (character: StoredCharacter) => history.countAfter(character.id, character.extractedUntil, 1000),
  }
}
