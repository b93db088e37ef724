/*
 * Works out the avatar shown beside a speaker's name, as text or as a picture. The user's listed
 * characters are first reduced to a name with either kind, and speakers are then matched to them
 * by exact name. The text and the style are asked for separately, so a borrowed picture comes with
 * an empty text.
 */
import type { ListedSkill } from '../../../contract/characters/skill.ts'
import type { CastMember } from '../../../contract/play/story.ts'
import { cssUrl } from '../../kit/addresses.ts'
import { at } from '../../shell/requests/requestTable.ts'

/** One of the user's own characters; a speaker of the same name borrows its avatar. */
export interface OwnSkill {
  name: string
  avatar: string
  avatarImage: string
}

export const ownSkillsOf = (skills: ListedSkill[]): OwnSkill[] =>
  skills
    .filter(({ official }) => !official)
    .map(({ slug, name, avatar }) =>
      avatar === '__img__'
        ? { name, avatar: '', avatarImage: at`/api/skills/${slug}/avatar` }
        : { name, avatar, avatarImage: '' },
    )

/**
 * The cast's own avatar goes first, then the character of the same name, then a letter of the
 * name.
 */
export function speakerAvatarText(name: string, cast: CastMember[], skills: OwnSkill[]) {
  const own = cast.find((member) => member.name === name)?.avatar
  if (own) return own
  const skill = skills.find((candidate) => candidate.name === name)
  if (skill) return skill.avatarImage ? '' : skill.avatar || '🙂'
  // Array.from keeps surrogate pairs whole. A leading 老, 小 or 阿 is skipped if more follows: 老王
  // gives 王, 老 alone stays, and an empty name gives a dot.
  const [first = '·', second] = Array.from(name)
  return second && '老小阿'.includes(first) ? second : first
}

/**
 * Without a picture the text avatar gets a plain light ground with a border.
 */
export function speakerAvatarStyle(name: string, skills: OwnSkill[]) {
  const picture = skills.find((skill) => skill.name === name)?.avatarImage
  return picture
    ? { backgroundImage: cssUrl(picture), backgroundSize: 'cover', backgroundPosition: 'center' }
    : { background: 'hsl(0 0% 100%)', color: 'hsl(0 0% 18%)', border: '1px solid hsl(0 0% 62%)' }
}
