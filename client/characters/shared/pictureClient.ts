import { ABSENT_TAG, type GeneratedImage } from '../../../contract/characters/skill.ts'
import { fieldsOf, listOf, recordOf, textOf } from '../../../contract/fields.ts'
import { at, checked, formOf, raw, slow } from '../../shell/requests/requestTable.ts'

function generatedImageOf(value: unknown): GeneratedImage | undefined {
  const { filename, path } = fieldsOf(value) ?? {}
  return textOf(filename) ? { filename: textOf(filename), path: textOf(path) } : undefined
}

export const portraitPath = (key: string) => at`/api/image/portrait/${key}`

/** Headers for asking about something that may well not exist. */
export const ifPresent = { 'If-None-Match': ABSENT_TAG }

/** The pictures of a character. `key` is a skill's slug or an agent's id. */
export const pictureClient = {
  listGenerated: checked(
    (reply) => listOf(recordOf(reply).images, generatedImageOf),
    (key: string) => ['GET', at`/api/image/generated/${key}`],
  ),
  deleteGenerated: checked(recordOf, (key: string, filename: string) => [
    'makes',
    'DELETE',
    at`/api/image/generated/${key}/${filename}`,
  ]),
  probePortrait: raw((key: string) => ['HEAD', portraitPath(key), undefined, ifPresent], { retries: 0 }),
  readAnalysis: raw((key: string) => ['GET', `${portraitPath(key)}/meta`, undefined, ifPresent], {
    retries: 0,
  }),
  uploadPortrait: raw(
    (key: string, file: File) => ['makes', 'POST', portraitPath(key), formOf('file', file)],
    {
      ...slow,
      retries: 0,
    },
  ),
  /** `shown` is the tag of the portrait that the user sees, if it has one: another isn't deleted in its place. */
  deletePortrait: raw(
    (key: string, shown: string) => [
      'makes',
      'DELETE',
      portraitPath(key),
      undefined,
      shown ? { 'If-Match': shown } : undefined,
    ],
    { retries: 0 },
  ),
  analysePortrait: raw((key: string) => ['makes', 'POST', `${portraitPath(key)}/reanalyze`], {
    ...slow,
    retries: 0,
  }),
}
