import { ref, shallowRef } from 'vue'
import {
  type AuthorSource,
  creatorQuery,
  plazaAuthorKey,
  plazaAuthorName,
  plazaAuthorUserId,
} from '../data/authors.ts'
import { fetchRoles } from '../data/plazaClient.ts'
import { LARGE_PAGE } from '../data/usePlazaList.ts'
import { usePlaza } from '../usePlaza.ts'

/** An author's roles: at once those of the list at hand, then the service's. Each author page has its own. */
export function useAuthorWorks(author: AuthorSource) {
  const { lists, records } = usePlaza()
  const isTheirs = (role: AuthorSource) => plazaAuthorKey(role) === plazaAuthorKey(author)
  const works = shallowRef(lists.list.value.filter(isTheirs))
  const isLoading = ref(true)
  const hasFailed = ref(false)

  async function load() {
    isLoading.value = true
    const query = { ...LARGE_PAGE, ...creatorQuery(plazaAuthorUserId(author), plazaAuthorName(author)) }
    const reply = await fetchRoles(query).catch(() => undefined) // What the list had stays
    const theirs = reply?.items?.filter(isTheirs) ?? []
    if (theirs.length > 0) works.value = records.withLocalCollections(theirs)
    hasFailed.value = !reply?.items
    isLoading.value = false
  }
  void load()

  return { works, isLoading, hasFailed, load }
}
