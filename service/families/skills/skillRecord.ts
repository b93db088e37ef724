/*
 * Turns stored character rows into the objects that clients receive. The single mapping parses the
 * JSON columns and turns null or empty optional columns into undefined, so they drop out of a JSON
 * reply. The list mapping builds on that result and adds what the overview of chats shows.
 */
import type { VoiceSetting } from '../../../contract/characters/agent.ts'
import type { ListedSkill, Skill, SkillProfile } from '../../../contract/characters/skill.ts'
import type { ListedRow, StoredSkill } from '../../store/characters/skills.ts'
import { stampOf } from '../../store/chats/stamps.ts'
import { previewOf } from '../../writer/markup.ts'

/** What clients may read and edit of a character; its persona and memory have paths of their own. */
export function skillRecord(row: StoredSkill): Skill {
  return {
    slug: row.slug,
    name: row.name,
    gender: row.gender,
    age: row.age,
    avatar: row.avatar,
    profile: JSON.parse(row.profile) as SkillProfile,
    impression: row.impression,
    temperature: row.temperature ?? undefined,
    style_tags: row.style_tags,
    boundaries: row.boundaries,
    image_sharing: row.image_sharing as Skill['image_sharing'],
    voice: row.voice ? (JSON.parse(row.voice) as VoiceSetting) : undefined,
    signature: row.signature || undefined,
    official: row.official === 1 || undefined,
    created_at: row.created_at,
  }
}

/**
 * A character without messages gets an empty preview, and its own update time stands in for the
 * time of the last message.
 */
export function listedSkill(row: ListedRow): ListedSkill {
  return {
    ...skillRecord(row),
    last_msg: row.last_content === null ? '' : previewOf(row.last_content, row.last_more),
    updated_at: row.last_at === null ? row.updated_at : stampOf(row.last_at),
    unread: row.unread,
  }
}
