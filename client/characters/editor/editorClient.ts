/*
 * Holds the requests that only the editor needs: storing a character's fields, and probing,
 * uploading and drawing its avatar. A drawing takes two calls, since `generateAvatar` answers with
 * a path and `fetchDrawing` then gets the picture behind it. Callers of the `raw` entries look at
 * `ok` on the response themselves.
 */
import { recordOf } from '../../../contract/fields.ts'
import { at, checked, formOf, json, raw, slow } from '../../shell/requests/requestTable.ts'
import { ifPresent } from '../shared/pictureClient.ts'
import { avatarPath } from '../shared/skillAvatar.ts'

export const editorClient = {
  update: checked(recordOf, (slug: string, fields: object) => [
    'sets',
    'PUT',
    at`/api/skills/${slug}`,
    fields,
  ]),
  probeAvatar: raw((slug: string) => ['HEAD', avatarPath(slug), undefined, ifPresent], { retries: 0 }),
  uploadAvatar: raw(
    (slug: string, picture: Blob) => [
      'makes',
      'POST',
      avatarPath(slug),
      formOf('file', picture, 'avatar.png'),
    ],
    slow,
  ),
  /** Answers where the drawn picture can be fetched; without `as_draft` it takes the avatar's place at once. */
  generateAvatar: json(
    (slug: string, description: string) => [
      'makes',
      'POST',
      '/api/image/generate-avatar',
      { slug, description, as_draft: true },
    ],
    { ...slow, retries: 0 },
  ),
  fetchDrawing: raw((path: string) => ['GET', path], slow),
}
