// The wizard's form, and the requests that are made from it.
import type {
  CarriedMemento,
  CastProposal,
  Difficulty,
  FallRule,
  StoryRecord,
} from '../../../contract/play/story.ts'
import { pickAmbientScene } from '../ambient/ambientScenes.ts'

/**
 * Counted in characters. The tests fill in a description of exactly this length.
 */
export const SHORTEST_DESCRIPTION = 30

export const emptyWorldForm = () => ({
  title: '',
  /** The player's own words. */
  desc: '',
  /** Empty until the description has been read. */
  polished: '',
  era: '',
  place: '',
  tone: '',
  weather: '',
  rule: '',
  textures: [] as string[],
  premise: '',
  carry: '',
  difficulty: 'normal' as Difficulty,
  fall_rule: 'book' as FallRule,
  memento: null as CarriedMemento | null,
  ambient_scene: '',
})
export type WorldForm = ReturnType<typeof emptyWorldForm>

/**
 * A name in 《》 or 「」 wins over one that follows a phrase such as 故事叫. Either may have at most 24
 * characters, and without a match the hint is empty. In "故事叫 夜航，开头是" the second pattern skips the
 * space and stops at the comma, which leaves "夜航".
 */
export function guessTitle(text: string) {
  const quoted = /[《「]([^》」]{1,24})[》」]/.exec(text)
  const named = /(?:故事叫|名字是|卷名|叫做|名为)[：:\s]*([^\s。，！？；：,!?;:]{1,24})/.exec(text)
  return (quoted ?? named)?.[1]?.trim() ?? ''
}

/**
 * Blank optional fields become undefined, so JSON leaves them out, while era, place and their like
 * are sent even when empty. The polished text takes precedence over the player's own words.
 */
export function worldPayload(form: WorldForm) {
  const { era, place, tone, textures, weather, rule, premise, fall_rule } = form
  return {
    era,
    place,
    tone,
    textures,
    weather,
    rule,
    premise,
    fall_rule,
    ambient_scene: form.ambient_scene || undefined,
    carry: form.carry.trim() || undefined,
    memento: form.memento ?? undefined,
    user_world: (form.polished || form.desc).trim() || undefined,
  }
}

/**
 * The separator "；" has to stay the one that proposalOfStory splits at. The role "学徒" with the
 * relation "阿婆的孙女" and no want gives "学徒；阿婆的孙女".
 */
export const worldBody = (form: WorldForm, { cast, player }: CastProposal) => ({
  title: form.title,
  difficulty: form.difficulty,
  world: { ...worldPayload(form), player },
  cast: cast.map(({ name, role, relation, want, secret, avatar }) => ({
    slug: '',
    name,
    persona: [role, relation, want].filter(Boolean).join('；'),
    secret,
    avatar,
  })),
})

/**
 * The place seeds the pick, and the title steps in while there is no place.
 */
export function ambientOf(form: WorldForm) {
  const { era, place, tone, premise, weather, textures, rule, ambient_scene, title } = form
  const detail = form.polished || form.desc
  return pickAmbientScene(
    { era, place, tone, premise, weather, textures, detail, rule, ambient_scene },
    { title, seed: place || title },
  )
}

/** Carries a new name into all texts of the wizard. A name of one character would also hit ordinary words. */
export function renameEverywhere(form: WorldForm, proposal: CastProposal, oldName: string, newName: string) {
  const [from, to] = [oldName.trim(), newName.trim()]
  if (from.length < 2 || !to || from === to) return
  // NoInfer makes the compiler take Key from the listed keys alone, then check that the record
  // holds a string under each of them.
  function rewrite<Key extends string>(record: Record<NoInfer<Key>, string>, ...keys: Key[]) {
    // Split and join take both names literally. As a replacement string, a new name with "$&" in
    // it would bring the old name back.
    for (const key of keys) record[key] = record[key].split(from).join(to)
  }
  for (const member of proposal.cast) rewrite(member, 'role', 'relation', 'want', 'secret')
  rewrite(proposal, 'reason')
  rewrite(proposal.player, 'role')
  // The texts change in place. The player's own words in desc stay as typed, and the members' name
  // fields are left to the caller.
  rewrite(form, 'polished', 'premise', 'rule', 'carry')
}

export function formOfStory({
  world,
  difficulty,
  fall_rule,
  memento,
  ambient_scene,
}: StoryRecord): WorldForm {
  const {
    era = '',
    place = '',
    tone = '',
    premise = '',
    carry = '',
    weather = '',
    rule = '',
    textures = [],
  } = world
  // The first text that isn't empty wins. It fills both desc and polished below, so worldPayload
  // can send it without another reading.
  const text = (world.user_world || premise || world.detail || '').trim()
  return {
    title: '',
    desc: text,
    polished: text,
    era,
    place,
    tone,
    premise,
    carry,
    weather,
    rule,
    textures,
    difficulty,
    fall_rule,
    memento: memento ?? null,
    ambient_scene: ambient_scene || world.ambient_scene || '',
  }
}

export function proposalOfStory({ cast, world }: StoryRecord): CastProposal | undefined {
  const members = cast
    .filter(({ name }) => name)
    .map(({ name, avatar, persona, secret }) => {
      const [role = '', relation = '', want = ''] = persona.split('；')
      return { name, avatar, role, relation, want, secret }
    })
  // Undefined, not an empty proposal, tells the caller that the story has nobody to bring back.
  if (members.length === 0) return
  // The blanks come first, so whatever the story knows of the player overrides them.
  return {
    count: members.length,
    reason: '原班人马 · 这一卷的人还在，改个名字或换个头像就能重新走',
    cast: members,
    player: { name: '', role: '', avatar: '', ...world.player },
  }
}
