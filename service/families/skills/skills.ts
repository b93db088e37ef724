/*
 * Serves the characters of the logged-in account: creating, editing, deleting, avatars, chat
 * uploads and memory. Each request first passes the login guard, which supplies the account. Paths
 * below a slug then pass a middleware that loads the character once, so the handlers take it from
 * the context and needn't handle a missing one. Pictures go to their own store while the record
 * keeps a marker, and merging memory is left to `memoryKeeper`.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { imageSharings } from '../../../contract/characters/skill.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { pictureKind } from '../../guards/pictures.ts'
import { changesOf } from '../../guards/schemas.ts'
import type { Service } from '../../service.ts'
import { characterPictures } from '../../store/characters/characterPictures.ts'
import { describeSkill } from '../../store/characters/characterRecord.ts'
import { type StoredSkill, skills as skillRecords } from '../../store/characters/skills.ts'
import { memoryBooks } from '../../store/chats/memoryBooks.ts'
import { eraseCharacter } from '../chat/characterErasure.ts'
import { sendPicture } from '../image/sendPicture.ts'
import { noPicture, uploadedPicture } from '../image/uploadedPicture.ts'
import { refuseDeletedVoice } from '../voice/deletedVoice.ts'
import { memoryKeeper } from './memoryKeeper.ts'
import { fieldsOf, NewSkill, SkillChanges } from './skillForms.ts'
import { listedSkill, skillRecord } from './skillRecord.ts'

const Sharing = v.object({ image_sharing: v.picklist(imageSharings) })
/**
 * The text is trimmed before its length is checked, so blank text counts as empty and is refused.
 */
const Supplement = v.object({ content: v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(2_000_000)) })

const official = { success: false, error: '官方角色不能修改' }

type AuthEnv = { Variables: { account: number; skill: StoredSkill } }

/** The characters of an account. */
export function skills(service: Service) {
  const { store, now } = service
  const records = store.use(skillRecords)
  const pictures = store.use(characterPictures)
  const memory = memoryKeeper(service)

  const routes = new Hono<AuthEnv>()
  routes.use('*', loggedIn)

  /** A picked picture arrives as a data URL; it is stored as a file, and the record keeps only the upload marker. */
  function keepAvatar(account: number, slug: string, avatar: string | null | undefined) {
    // A null or missing avatar is matched as empty text and so yields no data.
    const [, data] = /^data:image\/[\w+.-]+;base64,(.+)$/s.exec(avatar ?? '') ?? []
    // Text that isn't a data URL is kept as it is, cut to 2000 characters. A data URL of another
    // form, such as one that isn't base64, gives undefined and is never written into the record.
    if (!data) return avatar?.startsWith('data:') ? undefined : avatar?.slice(0, 2000)
    const bytes = Buffer.from(data, 'base64')
    // The bytes decide, not the type that the data URL claims. Nothing is stored for content that
    // isn't a known picture.
    if (!pictureKind(bytes)) return
    pictures.add(account, slug, 'avatar', bytes, now())
    return '__img__'
  }

  routes.get('/', (c) => c.json(records.list(c.get('account')).map(listedSkill)))
  routes.post('/', async (c) => {
    const body = await checkedBody(c, NewSkill, { large: true, error: '名字或内容不合适，请修改后再试' })
    const { slug, initial_memory, initial_persona, avatar, ...given } = body
    const account = c.get('account')
    // The slug stands first, so a `name` among the given fields overrides it.
    const fields = fieldsOf({ name: slug, ...given, memory: initial_memory, persona: initial_persona })
    // A half-created character would block the next attempt
    const isNew = store.transaction(() => {
      // No id comes back when the account already has this slug. The avatar is then skipped as
      // well, so a refused attempt adds no picture to the existing character, and the answer is
      // 409.
      const id = records.add(account, slug, fields, now())
      if (id !== undefined) records.change(id, { avatar: keepAvatar(account, slug, avatar) })
      return id !== undefined
    })
    if (!isNew) return c.json({ success: false, error: '已经有这个角色了' }, 409)
    return c.json({ success: true, slug }, 201)
  })

  // Must be registered before the handlers below, because Hono runs them in order and they rely on
  // `skill` being set. The pattern also matches the bare `/:slug`. The search is limited to the
  // account, so another user's character is simply not found.
  routes.use('/:slug/*', async (c, next) => {
    const skill = records.find(c.get('account'), c.req.param('slug'))
    if (!skill) return c.json({ success: false, error: '没有这个角色' }, 404)
    c.set('skill', skill)
    await next()
  })

  routes.on(['PUT', 'PATCH'], '/:slug', async (c) => {
    // Fields that the client sent but didn't list as changed are dropped here. With `changed:
    // ['age']`, an outdated name in the same body has no effect.
    const body = changesOf(await checkedBody(c, SkillChanges, { large: true }))
    const { id, slug, official: isOfficial } = c.get('skill')
    // The voice can be changed even on an official character
    if (isOfficial && Object.keys(body).some((field) => field !== 'voice')) return c.json(official, 403)
    // Comes before the first write, so a refused voice leaves the whole record untouched.
    refuseDeletedVoice(service, body.voice)
    records.change(id, { ...fieldsOf(body), avatar: keepAvatar(c.get('account'), slug, body.avatar) })
    // The row in the context was read before the change, so it still holds the old memory to
    // compare the new lines with. An empty memory has no lines to date.
    if (body.memory) store.use(memoryBooks).dateNewLines(id, c.get('skill').memory, body.memory, now())
    records.touch(id, now())
    return c.json({ success: true })
  })
  routes.patch('/:slug/image-sharing', async (c) => {
    const body = await checkedBody(c, Sharing)
    records.change(c.get('skill').id, body)
    return c.json({ status: 'updated' })
  })
  routes.delete('/:slug', async (c) => {
    // The refusal has to come before the erasure, which isn't limited to this one record.
    if (c.get('skill').official) return c.json({ success: false, error: '官方角色不能删除' }, 403)
    await eraseCharacter(service, describeSkill(c.get('skill')), 'character')
    return c.json({ success: true })
  })

  routes.get('/:slug/meta', (c) => c.json(skillRecord(c.get('skill'))))
  routes.get('/:slug/persona', (c) => c.json({ content: c.get('skill').persona }))
  routes.get('/:slug/memory', (c) => c.json({ content: c.get('skill').memory }))

  routes.get('/:slug/avatar', (c) => {
    const picture = pictures.read(c.get('account'), c.get('skill').slug, 'avatar')
    // A missing picture is passed on too, so that `sendPicture` can answer it, with 404 or with
    // 304 for a client that already knows.
    return sendPicture(c, picture, picture?.id ?? '')
  })
  routes.post('/:slug/avatar', async (c) => {
    const bytes = await uploadedPicture(c, 'file')
    if (!bytes) return c.json(noPicture, 400)
    const { id, slug } = c.get('skill')
    // The file is stored before the record is marked, so the marker never precedes the picture it
    // stands for.
    pictures.add(c.get('account'), slug, 'avatar', bytes, now())
    records.change(id, { avatar: '__img__' })
    return c.json({ success: true, avatar: '__img__' })
  })
  routes.post('/:slug/upload-image', async (c) => {
    const bytes = await uploadedPicture(c, 'image')
    // Stays undefined both without an upload and for unknown content, so one check covers both.
    // The ending in the returned address comes from the bytes.
    const kind = bytes && pictureKind(bytes)
    if (!kind) return c.json(noPicture, 400)
    const id = pictures.add(c.get('account'), c.get('skill').slug, 'uploaded', bytes, now())
    return c.json({ url: `/api/image/uploaded/${id}.${kind.ending}` })
  })

  routes.post('/:slug/supplement', async (c) => {
    const body = await checkedBody(c, Supplement, { large: true, error: '没有可以合并的内容' })
    const skill = c.get('skill')
    if (skill.official) return c.json(official, 403)
    const merged = await memory.supplement(describeSkill(skill), body.content)
    // The keeper reports failure as a value with an `error` key instead of throwing; that key
    // alone chooses between 502 and success.
    return 'error' in merged
      ? c.json({ success: false, ...merged }, 502)
      : c.json({ success: true, status: 'ok', ...merged })
  })
  routes.post('/:slug/extract-memory', async (c) => {
    const extracted = await memory.extract(describeSkill(c.get('skill')))
    // The result is passed on unchanged, and only the status depends on `error`.
    return c.json(extracted, 'error' in extracted ? 502 : 200)
  })
  routes.get('/:slug/pending-extract', (c) =>
    c.json({ new_count: memory.waiting(describeSkill(c.get('skill'))) }),
  )
  return routes
}
