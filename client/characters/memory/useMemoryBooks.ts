/*
 * Holds what the service says of the memory books, their characters and the access levels, and
 * sends changes to the last two settings. Both setters show the new value at once, let sentSurely
 * check with the service when the outcome is unsure, and put the old value back on failure. The
 * caller runs start first and loads the books after it.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { type MemoryAccessLevel, memoryAccessLevels } from '../../../contract/characters/memories.ts'
import { numberOf, oneOf } from '../../../contract/fields.ts'
import { useLoad } from '../../kit/useLoad.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { sentSurely } from '../../shell/requests/sentSurely.ts'
import { isHiddenAgent } from '../../shell/stores/agentStore.ts'
import { type AccessMap, memoryClient } from './memoryClient.ts'
import { withPlazaNames } from './memoryEntries.ts'

const listedRoles = async () =>
  withPlazaNames((await memoryClient.roles()).filter(({ slug }) => !isHiddenAgent(slug)))

/** What the service says of the books and of who may use them. */
export function useMemoryBooks() {
  const summary = reactive(useLoad(listedRoles, []))
  const shared = reactive(
    useLoad(memoryClient.shared, { items: [], total: 0, bySource: {}, isAutomatic: true }),
  )
  const own = reactive(useLoad(memoryClient.own, { items: [], total: 0 }))
  // Starts as undefined, so a map that was not read yet differs from an empty one.
  const accessLoad = reactive(useLoad<AccessMap | undefined, []>(memoryClient.access, undefined))
  const isAutomatic = ref(true)
  const isSwitching = ref(false)
  const access = shallowRef<AccessMap>()

  watch(
    () => shared.data,
    (book) => {
      // A book read during a switch may still carry the old setting, and would flip the control
      // back under the user.
      if (!isSwitching.value) isAutomatic.value = book.isAutomatic
    },
  )
  watch(
    () => accessLoad.data,
    (map) => {
      access.value = map
    },
  )
  // A failed load drops what was shown
  watch(
    () => summary.failure,
    (failure) => {
      if (failure) summary.data = []
    },
  )

  async function readAutomatic() {
    isAutomatic.value = await memoryClient.isAutomatic()
  }

  async function start() {
    // Marked as loading ahead of their requests, which the page sends only after start has
    // settled, so they do not look empty in the meantime.
    summary.isLoading = true
    shared.isLoading = true
    // A failure of either read is no reason to hold back the books. If the setting cannot be read,
    // the control keeps its initial true.
    await Promise.allSettled([readAutomatic(), accessLoad.load()])
  }

  async function switchAutomatic() {
    if (isSwitching.value) return
    const isOn = !isAutomatic.value
    isSwitching.value = true
    isAutomatic.value = isOn
    try {
      await sentSurely(
        memoryClient.setAutomatic(isOn),
        async () => (await memoryClient.isAutomatic()) === isOn,
      )
      showToast(isOn ? '自动记忆已开启' : '自动记忆已关闭，已有记忆保留')
    } catch (failure) {
      isAutomatic.value = !isOn
      showToast(failureText(failure, '保存失败'), 'error')
    } finally {
      isSwitching.value = false
    }
  }

  // A character that is absent from the map, or has an unknown level, counts as write.
  const levelOf = (slug: string) => oneOf(access.value?.[slug], memoryAccessLevels) ?? 'write'

  async function setLevel(slug: string, level: MemoryAccessLevel) {
    const before = levelOf(slug)
    if (level === before) return
    // The map is replaced and not changed in place, since a shallowRef reacts to a new value only.
    access.value = { ...access.value, [slug]: level }
    try {
      const setting = memoryClient.setAccess(slug, level).then((map) => {
        access.value = map ?? access.value
      })
      // If the answer is lost but the service already shows this level, the change counts as saved
      // and the value set above stays.
      await sentSurely(setting, async () => (await memoryClient.access())[slug] === level)
      showToast('已保存')
    } catch (failure) {
      // Built on the current map, so a change made meanwhile to another character is kept.
      access.value = { ...access.value, [slug]: before }
      showToast(failureText(failure, '保存失败'), 'error')
    }
  }

  return {
    summary,
    shared,
    own,
    accessLoad,
    roles: computed(() => summary.data),
    sharedCount: computed(() =>
      Object.values(shared.data.bySource).reduce<number>((sum, count) => sum + numberOf(count), 0),
    ),
    isAutomatic,
    isSwitching,
    start,
    switchAutomatic,
    levelOf,
    setLevel,
  }
}
