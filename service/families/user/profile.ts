import { Hono } from 'hono'
import * as v from 'valibot'
import type { LocalUserProfile } from '../../../contract/account.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import type { Service } from '../../service.ts'
import { pictures } from '../../store/pictures.ts'
import { profiles } from '../../store/profiles.ts'
import { noPicture, uploadedPicture } from '../image/uploadedPicture.ts'
import { typedAge } from '../typedAge.ts'

const Text = (most: number) => v.optional(v.pipe(v.string(), v.trim(), v.maxLength(most)))

export const ProfileFields = {
  gender: Text(10),
  bio: Text(200),
  age: v.optional(typedAge(150)),
  birthday: v.optional(v.pipe(v.string(), v.regex(/^(\d{4}-\d{2}-\d{2})?$/))),
}
const Changes = v.object({ ...ProfileFields, name: Text(20), avatar: Text(500_000) })

/** "2026-12-26 08:15:03" in the phone's own time. */
const localTime = (at: number) => new Date(at).toLocaleString('sv-SE')

/** The profile that the phone keeps: /api/user/profile and the picture that belongs to it. */
export function profile({ store }: Service) {
  const records = store.use(profiles)
  const avatars = store.use(pictures)
  const routes = new Hono<{ Variables: { account: number } }>()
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
    const body = await checkedBody(c, Changes, { large: true })
    const { name, ...changes } = body
    records.change(c.get('account'), { ...changes, nickname: name })
    return c.json({ success: true })
  })

  routes.get('/avatar', (c) => {
    const picture = avatars.read(`user-${c.get('account')}`)
    if (!picture) return c.json({ error: '还没有头像' }, 404)
    return c.body(picture.bytes, 200, { 'content-type': picture.type, 'cache-control': 'private, no-cache' })
  })

  routes.post('/avatar', async (c) => {
    const bytes = await uploadedPicture(c, 'file')
    if (!bytes) return c.json(noPicture, 400)
    avatars.write(`user-${c.get('account')}`, bytes)
    records.change(c.get('account'), { avatar: '__img__' })
    return c.json({ success: true, avatar: '__img__' })
  })
  return routes
}
