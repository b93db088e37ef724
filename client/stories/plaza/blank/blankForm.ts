// The form in the blank book: what a parse or a pasted story puts into it, and what is saved from it.
import { fieldsOf, idOf, listOf, recordOf, textOf } from '../../../../contract/fields.ts'
import { plazaLimits } from '../../../../contract/play/storyPlaza.ts'
import type { ShelfKind } from '../shelfBook.ts'

/** What was read out of a text. The next reading replaces it, unlike what the user wrote there. */
type ReadFields = Partial<Record<'tagline' | 'intro' | 'flowText' | 'castText' | 'tagsText', string>>

/**
 * Each call makes a new object, so two blank books never share a `read` record. Flow, cast and
 * tags are held as the text the user edits and become lists only in uploadOf.
 */
export const freshForm = (kind: ShelfKind) => ({
  kind,
  title: '',
  tagline: '',
  content: '',
  intro: '',
  flowText: '',
  castText: '',
  tagsText: '',
  /** A JPEG data address, which is also the preview. */
  coverData: '',
  ambientScene: '',
  ambientSeed: '',
  pickedTitle: '',
  pickedId: '',
  ai: false,
  read: {} as ReadFields,
  parsing: false,
  saving: false,
})

export type BlankBookForm = ReturnType<typeof freshForm>

const trimmed = (value: unknown) => idOf(value).trim()
/**
 * Entries that read as empty are dropped before callers cut a list to its limit, so blank lines
 * take up none of the allowed places.
 */
const filled = (list: unknown, read = trimmed) => listOf(list, read).filter(Boolean)
const linesOf = (text: string) => filled(text.split('\n'))
/**
 * A run of separators counts as one: '沈舟、阿宁, 老周' gives three entries, though a comma and a space
 * stand before the last.
 */
const wordsOf = (text: string) => filled(text.split(/[、,，\s]+/))

export const uploadOf = (form: BlankBookForm) => ({
  kind: form.kind,
  title: form.title.trim(),
  tagline: form.tagline,
  intro: form.intro,
  flow: linesOf(form.flowText).slice(0, plazaLimits.flow),
  cast: wordsOf(form.castText).slice(0, plazaLimits.cast),
  tags: wordsOf(form.tagsText).slice(0, plazaLimits.tags),
  content: form.content.trim(),
  cover_data: form.coverData,
  ambient_scene: form.ambientScene,
  ambient_seed: form.ambientSeed,
})

/** What the user typed stays, and so does what the parse didn't find. */
export function parsedFields(form: BlankBookForm, parsed: Record<string, unknown>): Partial<BlankBookForm> {
  const found: Required<ReadFields> = {
    tagline: textOf(parsed.tagline),
    intro: textOf(parsed.intro),
    flowText: filled(parsed.flow).join('\n'),
    castText: filled(parsed.cast).join('、'),
    tagsText: filled(parsed.tags).join('、'),
  }
  // A field may be overwritten while it is blank or still holds exactly what the last reading put
  // there. If a parse wrote 'A' as the intro and the user made it 'AB', the next parse leaves it;
  // an untouched 'A' gives way.
  const isOpen = (name: keyof ReadFields) => !form[name].trim() || form[name] === form.read[name]
  const names = (Object.keys(found) as (keyof ReadFields)[]).filter((name) => found[name] && isOpen(name))
  const read = Object.fromEntries(names.map((name) => [name, found[name]]))
  // `read` is merged, so a field passed over this time keeps its earlier record. Title and ambient
  // scene have no such record: once filled, a later parse does not replace them.
  return {
    ...read,
    read: { ...form.read, ...read },
    title: form.title || textOf(parsed.title),
    ambientScene: form.ambientScene || idOf(parsed.ambient_scene),
  }
}

/**
 * The flow may be text with one step per line or a list. Failing both, the titles of the chapter
 * plan are used, and the chapters themselves if that plan is empty. An empty list already counts
 * as a flow, so chapters are not consulted then.
 */
export function storyFlowOf(story: Record<string, unknown>) {
  const world = recordOf(story.world)
  const flow = world.story_flow || world.flow || story.story_flow
  // An entry may be a record with a title or name, or the plain text itself.
  const titleOf = (entry: unknown) => trimmed(fieldsOf(entry)?.title || fieldsOf(entry)?.name || entry)
  const planned = () =>
    filled(listOf(story.chapter_plan).length > 0 ? story.chapter_plan : story.chapters, titleOf)
  const lines =
    typeof flow === 'string' && flow ? linesOf(flow) : Array.isArray(flow) ? filled(flow) : planned()
  return lines.slice(0, plazaLimits.flow)
}

function turnLine(turn: unknown) {
  const { text, role, speaker, name } = recordOf(turn)
  const who = role === 'user' ? '你' : trimmed(speaker) || trimmed(name)
  // A turn without a known speaker is its text alone; one without text gives an empty string,
  // which pastedFields filters out.
  return who && trimmed(text) ? `${who}：${trimmed(text)}` : trimmed(text)
}

export function pastedFields(id: string, story: Record<string, unknown>): Partial<BlankBookForm> {
  const world = recordOf(story.world)
  const description = trimmed(world.description || story.essentials)
  const title = textOf(story.title).slice(0, plazaLimits.title)
  const cast = filled(Array.isArray(story.cast) ? story.cast : world.cast, (one) =>
    trimmed(fieldsOf(one)?.name || one),
  )
  // These values go into the form and into `read` alike, so a later parse may replace them until
  // the user edits them.
  const read = {
    tagline: (textOf(story.essentials) || description || textOf(story.title)).slice(0, plazaLimits.tagline),
    intro: description.slice(0, plazaLimits.intro),
    flowText: storyFlowOf(story).join('\n'),
    castText: cast.slice(0, plazaLimits.cast).join('、'),
    tagsText: filled(world.tags || story.tags)
      .slice(0, plazaLimits.tags)
      .join('、'),
  }
  // Description and turns become paragraphs, and the cut comes after joining so that the blank
  // lines between them count towards the limit. pasteMyStory relies on this cut when it tells the
  // user whether everything fitted.
  return {
    ...read,
    read,
    title,
    content: filled([description, ...listOf(story.turns, turnLine)])
      .join('\n\n')
      .slice(0, plazaLimits.content),
    pickedTitle: title,
    pickedId: id,
    ambientScene: idOf(story.ambient_scene || world.ambient_scene),
    ambientSeed: idOf(story.ambient_seed) || id,
  }
}

const storyWording = {
  titleLabel: '故事叫什么',
  titleHint: '给这个故事起个名字',
  textLabel: '故事正文',
  textHint: '把这个故事写下来。先发生什么、谁在场、哪句话没说出口。至少 30 字。',
}

/**
 * The Record type demands wording for each shelf kind, so a new kind does not compile until it has
 * an entry here.
 */
export const formWording: Record<ShelfKind, typeof storyWording> = {
  original: storyWording,
  ensemble: storyWording,
  fanfic: {
    ...storyWording,
    titleHint: '给这段续写起个名字',
    textLabel: '贴原文，或写下要接着写的那一段',
    textHint: '把要接着写的那一段贴进来。原文会原样带回续写表单，不会替你改写。',
  },
  god: {
    titleLabel: '这一局叫什么',
    titleHint: '比如：暴雨民宿',
    textLabel: '这间屋子里的故事',
    textHint: '这间屋子里有谁、各怀什么心事、开场是什么样子。至少写 30 字，AI 才读得懂。',
  },
}
