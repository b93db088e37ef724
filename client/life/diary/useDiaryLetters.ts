/*
 * Holds the state of the page with a character's diary and letters. Choosing a character starts
 * `checkLife`, which first asks whether that character has an enabled life and only then loads
 * both lists. Each run makes the earlier ones stale, so quick switching can't mix two characters.
 * The rest leads on to the life page or the chat and keeps the page colours in step with the look.
 */
import { computed, onMounted, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { useRouter } from 'vue-router'
import type { LifeDiaryEntry, LifeLetter } from '../../../contract/characters/life.ts'
import { setRootVariable } from '../../kit/rootVariable.ts'
import { tabStorage } from '../../kit/storage.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { callNative } from '../../shell/native/nativeBridge.ts'
import { watchLook } from '../../shell/theme/useNightLook.ts'
import { lifeClient } from '../lifeClient.ts'
import { DEFAULT_EMOJI } from '../picker/pickerCharacters.ts'
import { handOverCharacter, useCharacterChoice } from '../picker/useCharacterChoice.ts'
import { useLetters } from '../shared/useLetters.ts'

const paperColour = () => (document.documentElement.dataset.theme === 'night' ? '#0B0D0B' : '#F4EFE3')

export function useDiaryLetters() {
  const router = useRouter()
  const choice = useCharacterChoice((id) => void checkLife(id))
  const { selected, character } = choice
  const hasNoLife = ref(false)
  const hasLoadFailed = ref(false)
  const diary = shallowRef<LifeDiaryEntry[]>([])
  const isUnlocked = ref(false)
  const mail = useLetters()
  const openedLetter = shallowRef<LifeLetter>()
  const latest = useLatest()

  function clear() {
    diary.value = []
    mail.take({ letters: [] })
  }

  let heldFor = ''
  async function checkLife(id: string) {
    const isLatest = latest.begin()
    // Another character's entries must not stay visible while loading; a reload of the same one
    // keeps its lists on screen.
    if (id !== heldFor) clear()
    heldFor = id
    hasNoLife.value = false
    const state = await lifeClient.life(id).catch(() => undefined)
    // Another character may have been chosen during the wait; from here on only the latest run may
    // change the state.
    if (!isLatest()) return
    // A rejected request arrives here as undefined and counts as failed, not as a character
    // without a life. The lists are left alone then.
    hasLoadFailed.value = !state || state.kind === 'unknown'
    if (hasLoadFailed.value) return
    hasNoLife.value = state?.kind !== 'life' || state.life.life_enabled !== true
    // Entries from before the life was switched off go away too.
    if (hasNoLife.value) return clear()

    // A list that fails to load stays as it was
    await Promise.allSettled([
      lifeClient.diary(id).then((reply) => {
        // Checked again, as the choice can also change while the lists load. A reply without a
        // list leaves diary and lock untouched, so the two stay from the same reply.
        if (!isLatest() || !Array.isArray(reply.diary)) return
        diary.value = reply.diary
        isUnlocked.value = reply.unlocked === true
      }),
      lifeClient.letters(id).then((reply) => isLatest() && mail.take(reply)),
    ])
  }

  function openLetter(letter: LifeLetter) {
    openedLetter.value = letter
    mail.markRead(selected.value, letter)
  }

  function goEnable() {
    // The next page depends on the handed-over character, so it opens only if that worked.
    if (selected.value && handOverCharacter(selected.value)) void router.push('/life')
  }

  function goChat() {
    if (!character.value) return
    const { slug, isSkill, name, emoji, avatarImage, chatTexts } = character.value
    // A slug may hold Chinese or reserved characters, so it is encoded to remain one part of the
    // path.
    if (isSkill) return void router.push(`/chat/${encodeURIComponent(slug)}`)
    const agent = { name, id: slug, emoji: emoji || DEFAULT_EMOJI, avatarImage, avatar: '', ...chatTexts }
    // The private chat gets its partner through the tab's storage, not the path; if storing fails,
    // the page stays.
    if (tabStorage.setJson('pc_agent', agent)) void router.push('/private-chat')
  }

  const paintBar = () => setRootVariable('--active-page-bg', paperColour())
  onMounted(paintBar)
  watchLook(paintBar)
  onScopeDispose(() => setRootVariable('--active-page-bg', undefined))
  // The native status bar is coloured separately from the page, on each change of the opened
  // letter.
  watch(openedLetter, () => callNative('setStatusBarColor', paperColour()))

  const { letters, unread } = mail
  return {
    ...choice,
    hasNoLife,
    hasFailed: computed(() => hasLoadFailed.value || choice.isListMissing.value),
    // With nobody chosen, the list of characters is what has to be loaded again.
    reload: () => void (selected.value ? checkLife(selected.value) : choice.loadCharacters()),
    diary,
    isUnlocked,
    letters,
    unread,
    openedLetter,
    openLetter,
    goEnable,
    goChat,
  }
}
