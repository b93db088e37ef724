/*
 * Serves a character's generated pictures, uploaded pictures and reference portrait over HTTP,
 * with storage and lookups tied to the logged-in account. A reference portrait is stored first and
 * analysed afterwards; what the analysis saw is kept with it and later flows into the description
 * for a generated avatar. Failures of a model become answers with a reason, while other errors are
 * thrown on.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import type { GeneratedImage } from '../../../contract/characters/skill.ts'
import { ModelFailure } from '../../engines/engines.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { refuseDeleted } from '../../guards/deletedCharacter.ts'
import { Refusal } from '../../guards/refusal.ts'
import { trimmedUpTo } from '../../guards/schemas.ts'
import type { Service } from '../../service.ts'
import { usage } from '../../store/accounts/usage.ts'
import { characterPictures } from '../../store/characters/characterPictures.ts'
import { describeSkill } from '../../store/characters/characterRecord.ts'
import { skills } from '../../store/characters/skills.ts'
import { pictureEngine } from './pictureEngine.ts'
import { sendAbsent, sendPicture } from './sendPicture.ts'
import { noPicture, uploadedPicture } from './uploadedPicture.ts'

const Description = v.object({
  slug: v.pipe(v.string(), v.minLength(1), v.maxLength(200)),
  description: v.optional(trimmedUpTo(2000), ''),
  /** The character keeps its avatar until the user saves the drawn one. */
  as_draft: v.optional(v.boolean(), false),
})

/** A picture's file name is its id plus the extension of its type. */
const idIn = (filename: string) => /^([\w-]+)\.(png|jpe?g|webp|gif)$/i.exec(filename)?.[1]

/** Pictures of characters, each character named by a skill's slug or an agent's id. */
export function image(service: Service) {
  const { store, now } = service
  const pictures = store.use(characterPictures)
  const records = store.use(skills)
  const engine = pictureEngine(service)

  const routes = new Hono<{ Variables: { account: number } }>()
  // Registered before the routes, so it runs ahead of them; they rely on the `account` it leaves
  // in the context.
  routes.use('*', loggedIn)

  /** Follows the reference portrait. The record's `avatar` changes only when the user saves the editor. */
  routes.post('/generate-avatar', async (c) => {
    const body = await checkedBody(c, Description)
    const account = c.get('account')
    const skill = records.find(account, body.slug)
    if (!skill) return c.json({ error: '没有这个角色' }, 404)
    try {
      // The values of the portrait's analysis without their keys. With no portrait or no analysis
      // the list is empty, and the user's own words stand alone.
      const looks = Object.values(pictures.read(account, skill.slug, 'portrait')?.seen ?? {})
      const description = [body.description, ...looks].filter(Boolean).join('，')
      // Drawing comes before storing and counting, so a failed drawing leaves no picture and no
      // usage behind.
      const bytes = await engine.draw(account, describeSkill(skill), description)
      pictures.add(account, skill.slug, 'generated', bytes, now())
      // The same bytes are stored a second time as the avatar, unless the client asked for a
      // draft.
      if (!body.as_draft) pictures.add(account, skill.slug, 'avatar', bytes, now())
      store.use(usage).count(account, 'picture', now())
      // Relies on `names` listing the picture just added first; the client gets its path from
      // this.
      const [filename] = pictures.names(account, skill.slug, 'generated')
      return c.json({ status: 'ok', path: `/api/image/generated/${filename}` })
    } catch (failure) {
      if (failure instanceof ModelFailure) return c.json({ error: failure.message }, 502)
      throw failure
    }
  })

  // One route with two meanings: a name such as `a1.png` sends that picture, while a key without a
  // picture extension lists the character's generated pictures.
  routes.get('/generated/:key', (c) => {
    const account = c.get('account')
    const key = c.req.param('key')
    const id = idIn(key)
    if (id) return sendPicture(c, pictures.find(account, id, 'generated'), id)
    const images = pictures
      .names(account, key, 'generated')
      .map((filename): GeneratedImage => ({ filename, path: `/api/image/generated/${filename}` }))
    return c.json({ images })
  })
  routes.delete('/generated/:key/:filename', (c) => {
    const id = idIn(c.req.param('filename'))
    // A file name that doesn't parse removes nothing, yet the answer is still a success.
    if (id) pictures.remove(c.get('account'), c.req.param('key'), 'generated', id)
    return c.json({ success: true })
  })

  routes.get('/uploaded/:filename', (c) => {
    const id = idIn(c.req.param('filename')) ?? ''
    return sendPicture(c, pictures.find(c.get('account'), id, 'uploaded'), id)
  })

  /** Looks at a portrait; gives the reason when it can't be done. */
  async function analyse(account: number, id: string, bytes: Uint8Array): Promise<string | undefined> {
    // A model's failure is returned as text, and undefined means success. The analysis is noted
    // only once the engine has answered, so a failure doesn't overwrite an earlier one.
    try {
      pictures.note(account, id, await engine.analyse(account, bytes))
    } catch (failure) {
      if (failure instanceof ModelFailure) return failure.message
      throw failure
    }
  }

  routes.get('/portrait/:key', (c) => {
    const portrait = pictures.read(c.get('account'), c.req.param('key'), 'portrait')
    // The tag is the portrait's id, not the key in the address, which stays the same when the
    // portrait is replaced.
    return sendPicture(c, portrait, portrait?.id ?? '')
  })
  routes.post('/portrait/:key', async (c) => {
    const bytes = await uploadedPicture(c, 'file')
    if (!bytes) return c.json(noPicture, 400)
    const account = c.get('account')
    // Has to come before `add`, or a picture would be stored for a deleted character.
    refuseDeleted(service, account, c.req.param('key'))
    const id = pictures.add(account, c.req.param('key'), 'portrait', bytes, now())
    // The portrait is kept either way; without a model it has no analysis
    const reason = await analyse(account, id, bytes)
    // Without a reason `note` is undefined and drops out of the JSON.
    return c.json({ success: true, note: reason && `上传成功（${reason}）` })
  })
  routes.delete('/portrait/:key', (c) => {
    const [account, key, seen] = [c.get('account'), c.req.param('key'), c.req.header('if-match')]
    const [current] = pictures.names(account, key, 'portrait')
    // Stops a client from deleting a portrait it hasn't seen: with `"a1"` in If-Match and `b2.png`
    // stored, the answer is 409. `includes` allows for the quotes around the id. Without the
    // header, or with no portrait stored, the removal goes ahead.
    if (seen && current && !seen.includes(idIn(current) ?? ''))
      throw new Refusal(409, '参考图在别的设备上换过了，现在显示的是新的一张')
    pictures.remove(account, key, 'portrait')
    return c.json({ success: true })
  })
  routes.get('/portrait/:key/meta', (c) => {
    const seen = pictures.read(c.get('account'), c.req.param('key'), 'portrait')?.seen
    // A portrait without an analysis and a missing portrait get the same answer.
    return seen ? c.json(seen) : sendAbsent(c, '还没有分析结果')
  })
  routes.post('/portrait/:key/reanalyze', async (c) => {
    const account = c.get('account')
    const portrait = pictures.read(account, c.req.param('key'), 'portrait')
    if (!portrait) return c.json({ success: false, error: '还没有参考图' }, 404)
    // Works on the stored bytes and notes the result under the same id, so the portrait needn't be
    // uploaded again.
    const error = await analyse(account, portrait.id, portrait.bytes)
    return error ? c.json({ success: false, error }, 502) : c.json({ success: true })
  })
  return routes
}
