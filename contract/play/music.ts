import { fieldsOf, idOf, numberOf, textOf } from '../fields.ts'

/** The platform of the tunes that come with the client. */
export const BUILT_IN = 'builtin'

export type Song = {
  /** Unique within its platform. */
  id: string
  platform: string
  title: string
  artist: string
  cover: string
  /** Seconds; 0 when unknown. */
  duration: number
  license?: string
  /** Only an official preview clip plays. */
  preview?: boolean
  /** A radio stream: no length, no seeking. */
  live?: boolean
  album?: string
  /** The song's page at its source. */
  sourceUrl?: string
}

/** Undefined for anything but an http or https address, since catalogue data is untrusted. */
export const webAddressOf = (value: unknown) =>
  typeof value === 'string' && /^https?:\/\//i.test(value) ? value : undefined

/** Fields that this version doesn't know are handed on. */
export function songOf(value: unknown): Song | undefined {
  const fields = fieldsOf(value)
  const id = idOf(fields?.id)
  if (!fields || !id) return undefined
  return {
    ...fields,
    id,
    platform: textOf(fields.platform),
    title: textOf(fields.title),
    artist: textOf(fields.artist),
    cover: textOf(fields.cover),
    duration: numberOf(fields.duration),
    license: textOf(fields.license),
    album: textOf(fields.album),
    sourceUrl: webAddressOf(fields.sourceUrl),
  }
}
