/*
 * Stores a skill character's chat background in the settings under its slug. A picture given as a
 * data address is uploaded first, and the address in the reply is stored in its place. Other
 * values, an empty one included, go straight to the settings.
 */
import { recordOf, textOf } from '../../../contract/fields.ts'
import { fromDataUrl } from '../../kit/pictures.ts'
import { at, checked, formOf } from '../../shell/requests/requestTable.ts'
import { changeSettings } from '../../shell/settings.ts'

const upload = checked(
  (reply) => textOf(recordOf(reply).url),
  (slug: string, picture: Blob) => [
    'makes',
    'POST',
    at`/api/skills/${slug}/upload-image`,
    formOf('image', picture, 'background.jpg'),
  ],
  { retries: 0 },
)

/** The settings name the picture, which the service keeps: they are read too often to hold it. */
export async function setSkillBackground(slug: string, background: string): Promise<boolean> {
  const picture = fromDataUrl(background)
  const address = picture ? await upload(slug, picture) : background
  // An upload that gives no address stops here, since going on with the empty text would remove
  // the present background.
  if (picture && !address) return false
  await changeSettings((settings) => {
    const { [slug]: _old, ...others } = settings.chat_background_per_role ?? {}
    return { ...settings, chat_background_per_role: address ? { ...others, [slug]: address } : others }
  })
  return true
}
