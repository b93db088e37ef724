import { fieldsOf, idOf, listOf, optionalText, recordOf, textOf } from '../../../../contract/fields.ts'

/** A character that can be given a voice. */
export interface Candidate {
  /** Its id, else its slug, else its name. */
  key: string
  id: string
  name: string
  emoji: string
  picture: string
  hasOwnPicture: boolean
  voice: unknown
}

function candidateOf(value: unknown): Candidate | undefined {
  const record = fieldsOf(value)
  if (!record) return
  const { avatarImage, avatar, avatar_url, avatarUrl } = record
  const id = idOf(record.id) || idOf(record.slug)
  const name = idOf(record.name)
  return {
    key: id || name,
    id,
    name,
    emoji: textOf(record.emoji),
    picture: textOf(avatarImage || avatar || avatar_url || avatarUrl),
    hasOwnPicture: Boolean(avatarImage),
    voice: record.voice,
  }
}

/** The legacy records, then the agents that aren't among them. */
export function gatherCandidates(legacy: unknown[], agents: unknown[]) {
  const gathered = listOf(legacy, candidateOf)
  for (const agent of listOf(agents, candidateOf)) {
    if (agent.key && !gathered.some(({ key }) => key === agent.key)) gathered.push(agent)
  }
  return gathered
}

export const shownName = ({ name, emoji }: Candidate) => name || emoji || '未命名角色'

/** Names a character's voice; `known` are the voices whose names are at hand. */
export function voiceLabel({ voice }: Candidate, known: { id: string; name: string }[]) {
  if (!voice) return '默认声音'
  const { name, voice_id, id } = recordOf(voice)
  const voiceId = idOf(voice_id) || idOf(id)
  const listedName = voiceId ? known.find((one) => one.id === voiceId)?.name || '已设置音色' : '默认声音'
  return `当前：${optionalText(voice) ?? optionalText(name) ?? listedName}`
}

/** The rows of the target sheet: the character chosen last, then the others by name. */
export function targetRows(
  all: Candidate[],
  search: string,
  recentKey: string,
  labelOf: (one: Candidate) => string,
) {
  const wanted = search.trim().toLowerCase()
  return all
    .map((candidate) => ({
      candidate,
      label: labelOf(candidate),
      isRecent: !!recentKey && candidate.key === recentKey,
    }))
    .filter(({ candidate: { name, emoji }, label }) =>
      `${name || emoji} ${label}`.toLowerCase().includes(wanted),
    )
    .sort(
      (one, other) =>
        +other.isRecent - +one.isRecent || one.candidate.name.localeCompare(other.candidate.name),
    )
}
