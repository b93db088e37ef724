/*
 * Serves the profile fields and the avatar picture of the account that is logged in. The fields
 * live in the profile store and the picture among the stored files, so an upload writes to both.
 * Changes are partial: a request may send a few fields, or name in `changed` those it means, and
 * the rest stay as they were.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import type { LocalUserProfile } from '../../../contract/account/account.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { pictureKind } from '../../guards/pictures.ts'
import { Changed, changesOf, trimmedUpTo } from '../../guards/schemas.ts'
import type { Service } from '../../service.ts'
import { profiles } from '../../store/accounts/profiles.ts'
import { files } from '../../store/files.ts'
import { localTime } from '../../store/localTime.ts'
import { noPicture, uploadedPicture } from '../image/uploadedPicture.ts'
import { typedAge } from '../typedAge.ts'

const Text = (most: number) => v.optional(trimmedUpTo(most))

/**
 * An absent field and an emptied one differ: without `age` nothing changes, while an age of ''
 * becomes null and clears it. The text '26' is stored as the number 26.
 */
export const ProfileFields = {
  gender: Text(10),
  bio: Text(200),
  age: v.optional(typedAge(150)),
  birthday: v.optional(v.pipe(v.string(), v.regex(/^(\d{4}-\d{2}-\d{2})?$/))),
  changed: Changed,
}
/**
 * The avatar may be a text of up to 500,000 characters, which is why the route below asks for a
 * large body.
 */
const Changes = v.object({ ...ProfileFields, name: Text(20), avatar: Text(500_000) })

/** The profile that the phone keeps: /api/user/profile and the picture that belongs to it. */
export function profile({ store, now }: Service) {
  const records = store.use(profiles)
  const avatars = store.use(files)
  const routes = new Hono<{ Variables: { account: number } }>()
  // The guards name their paths because this router is mounted at the root of /api/user/, where a
  // guard for all paths would match its neighbours' requests too.
  routes.use('/profile', loggedIn)
  routes.use('/avatar', loggedIn)

  routes.get('/profile', (c) => {
    const { nickname, created_at, gender, avatar, bio, age, birthday, credits } = records.read(
      c.get('account'),
    )
    const local: LocalUserProfile = {
      name: nickname,
      gender,
      avatar,
      bio,
      age,
      birthday,
      created_at: localTime(created_at),
      credits,
    }
    return c.json(local)
  })

  routes.put('/profile', async (c) => {
    const { name, ...changes } = changesOf(await checkedBody(c, Changes, { large: true }))
    // The phone says `name` where the store says `nickname`. When the name was not sent this is
    // undefined, which leaves the stored nickname alone.
    records.change(c.get('account'), { ...changes, nickname: name })
    return c.json({ success: true })
  })

  routes.get('/avatar', (c) => {
    const [file] = avatars.list(c.get('account'), 'user-avatar')
    const picture = file && avatars.read(file.account, file.id)
    if (!picture) return c.json({ error: '还没有头像' }, 404)
    // The address stays the same when the picture changes, so a browser has to ask again before it
    // reuses its copy, and shared caches may not keep one.
    return c.body(picture.bytes, 200, { 'content-type': picture.type, 'cache-control': 'private, no-cache' })
  })

  routes.post('/avatar', async (c) => {
    const bytes = await uploadedPicture(c, 'file')
    const kind = bytes && pictureKind(bytes)
    if (!kind) return c.json(noPicture, 400)
    avatars.replace(c.get('account'), { purpose: 'user-avatar', type: kind.type, bytes }, now())
    // The profile holds just this marker; the bytes are in the file that was stored a line
    // earlier.
    records.change(c.get('account'), { avatar: '__img__' })
    return c.json({ success: true, avatar: '__img__' })
  })
  return routes
}
