/*
 * Shows and changes the profile of the user who is logged in, and tells anyone whether they are
 * logged in at all. Reads go through accountProfile, which turns a stored person into the shape
 * the client expects, so the profile, the startup data and the status agree on the username.
 * Changes are checked against the schema and then written to the same profile store.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import type { ServerProfile, StartupData } from '../../../contract/account/account.ts'
import { type AuthEnv, loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { changesOf, trimmedUpTo } from '../../guards/schemas.ts'
import type { Service } from '../../service.ts'
import { type FullProfile, profiles } from '../../store/accounts/profiles.ts'
import { ProfileFields } from '../user/profile.ts'

const Name = v.optional(trimmedUpTo(20))
const Changes = v.object({ ...ProfileFields, nickname: Name, name: Name })

/**
 * The one stored nickname fills both name fields. The username is the phone number, or the email
 * if the phone is null, or else empty. An avatar stored as the marker '__img__' becomes the path
 * from which the picture is served.
 */
const accountProfile = (person: FullProfile): ServerProfile => ({
  nickname: person.nickname,
  name: person.nickname,
  username: person.phone ?? person.email ?? '',
  phone: person.phone ?? '',
  gender: person.gender,
  bio: person.bio,
  age: person.age,
  birthday: person.birthday,
  avatar: person.avatar === '__img__' ? '/api/user/avatar' : person.avatar,
})

/** What the account family tells about the user who is logged in. */
export function account({ store }: Service) {
  const people = store.use(profiles)
  const routes = new Hono<{ Variables: { account: number } }>()

  routes.get('/profile', loggedIn, (c) =>
    c.json({ success: true, profile: accountProfile(people.read(c.get('account'))) }),
  )

  routes.post('/profile', loggedIn, async (c) => {
    const { nickname, name, ...changes } = changesOf(await checkedBody(c, Changes))
    // Both keys mean the stored nickname, and a non-empty nickname wins. With nickname '' and name
    // '晚' the value passed on is '晚'. The name is taken out of the other changes, so it is not
    // handed on as a field of its own.
    people.change(c.get('account'), { ...changes, nickname: nickname || name })
    return c.json({ success: true })
  })

  routes.get('/startup-data', loggedIn, (c) => {
    const person = people.read(c.get('account'))
    const profile = accountProfile(person)
    const { username } = profile
    const data: StartupData = { logged_in: true, username, profile, credits: person.credits }
    return c.json(data)
  })

  // Has no loggedIn guard, so the account can be undefined here, and people.read must not be
  // called without an id.
  const anyone = new Hono<AuthEnv>().get('/status', (c) => {
    const id = c.get('account')
    const username = id === undefined ? '' : accountProfile(people.read(id)).username
    return c.json({ logged_in: id !== undefined, username })
  })
  return anyone.route('/', routes)
}
