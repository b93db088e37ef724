/*
 * Works out the user's author id, name and picture from several sources, and decides by them
 * whether a role is the user's own. The id is read from the device once, at setup. `loadProfile`
 * asks the service and fills gaps from the cache; before it has run, the name comes from the
 * cached profile or the user store. Ownership builds on the results and on the list of own ids
 * that the caller passes in.
 */
import { computed, ref, type ShallowRef } from 'vue'
import type { PlazaRole } from '../../../contract/characters/plaza.ts'
import { idOf, recordOf, textOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { tokenUserId } from '../../shell/requests/loginTokens.ts'
import { cachedProfile } from '../../shell/stores/profileCache.ts'
import { isPhoneNumber, userAvatarUrl, userStore } from '../../shell/stores/userStore.ts'

const cachedData = (key: string) => recordOf(deviceStorage.json(key)).data

function readCreatorUserId(): string {
  try {
    const profile = cachedData('zq_user_profile')
    // The profile may be stored as JSON text or as an object. Its id goes first, then the
    // separately stored one, and the login token is read only if both are missing.
    const known =
      idOf(recordOf(typeof profile === 'string' ? JSON.parse(profile) : profile).id) ||
      deviceStorage.text('plaza_creator_user_id')
    return known || tokenUserId(textOf(cachedData('zq_token')))
  } catch {
    return ''
  }
}

function personOf(value: unknown) {
  const { nickname, name, avatar } = recordOf(value)
  return { name: (textOf(nickname) || textOf(name)).trim(), avatar: textOf(avatar).trim() }
}
type Person = ReturnType<typeof personOf>

/**
 * Fills each field by itself, so the name can come from one source and the picture from another.
 */
const filledUp = (known: Person, more: Person) => ({
  name: known.name || more.name,
  avatar: known.avatar || more.avatar,
})

/**
 * The profile is looked for under `data` first and then as the bare record, since both shapes are
 * accepted.
 */
const cachedPerson = () =>
  filledUp(
    personOf(cachedProfile()),
    personOf(cachedData('zq_user_profile') ?? deviceStorage.json('zq_user_profile')),
  )

/** A failure gives no fields, and the next source is asked. */
const fetchFields = (path: string) =>
  fetch(path)
    .then((response) => (response.ok ? response.json() : undefined))
    .then(recordOf, () => recordOf(undefined))

const avatarAddress = (avatar: string) => (/^blob:/i.test(avatar) ? avatar : userAvatarUrl(avatar))

/** Who has no nickname yet goes by the phone number or e-mail address of their login, which isn't for strangers. */
const isShowable = (name: string) => name !== '' && !isPhoneNumber(name) && !/^\S+@\S+\.\w+$/.test(name)

/** Who the user is as an author, and which roles are theirs. */
export function useCreator(ownIds: ShallowRef<string[]>) {
  const plazaCreatorUserId = readCreatorUserId()
  const profileName = ref('')
  const profileAvatar = ref('')
  // Takes the first name that may be shown, so a phone number in one source doesn't hide a
  // nickname in the next.
  const plazaCreatorName = computed(
    () => [profileName.value, cachedPerson().name, userStore.username].find(isShowable) ?? '',
  )

  async function loadProfile() {
    let person = personOf((await fetchFields('/api/server/profile')).profile)
    // The second request is made only when the first leaves a gap.
    if (!person.name || !person.avatar)
      person = filledUp(person, personOf(await fetchFields('/api/user/profile')))
    person = filledUp(person, cachedPerson())
    if (isShowable(person.name)) {
      profileName.value = person.name
      // Fills the shared store only where it is empty; a name already there stays.
      userStore.username ||= person.name
    }
    profileAvatar.value = avatarAddress(person.avatar) || avatarAddress(userStore.avatarUrl)
    userStore.avatarUrl ||= profileAvatar.value
  }

  // A listed id settles it at once. If both sides have a user id, that alone decides, and an equal
  // name with another id isn't a match.
  function isOwnPlazaRole({ id, creator_user_id, creator_name }: PlazaRole): boolean {
    if (ownIds.value.includes(id)) return true
    // Names aren't unique, so they decide only where an id is missing
    if (plazaCreatorUserId && creator_user_id) return plazaCreatorUserId === creator_user_id
    // Without the check for an empty name, a nameless role would belong to any user who has no
    // name yet.
    return creator_name !== '' && creator_name === plazaCreatorName.value
  }

  return { plazaCreatorUserId, plazaCreatorName, profileAvatar, loadProfile, isOwnPlazaRole }
}

export type Creator = ReturnType<typeof useCreator>
