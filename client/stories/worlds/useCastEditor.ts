// Renaming the people of the open story.
import { reactive } from 'vue'
import { copyOf } from '../../kit/edits.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { Refusal, refusalText } from '../../shell/requests/replies.ts'
import type { StoryCore } from '../page/pageState.ts'
import { storyClient } from '../storyClient.ts'
import { defaultAvatar, PLAIN_AVATAR, randomCastName } from './castNaming.ts'

interface Face {
  name: string
  avatar: string
}

/** With what the user has changed: another device may have changed the other. */
function editOf({ name, avatar }: Face, before?: Face) {
  const face = { name: name.trim(), avatar }
  // Names are compared after trimming, so "阿芦 " is no change from "阿芦". Without `before`, both
  // parts count as changed.
  return { ...face, changed: (['name', 'avatar'] as const).filter((part) => face[part] !== before?.[part]) }
}

interface CastEditRow extends Face {
  identity: string
}

export function useCastEditor({ state, panels, joined, closeSheets, patchStory }: StoryCore) {
  /** As the editor opened, so that a save leaves alone what the user didn't touch. */
  let before: { rows: Face[]; player?: Face } = { rows: [] }
  const edit = reactive({ rows: [] as CastEditRow[], player: { name: '', avatar: '' }, isSaving: false })

  joined.openCastEditor = () => {
    const { story } = state
    if (!story || story.god || state.isBusy) return
    closeSheets()
    panels.functions = false
    // The rows are new objects in the order of the cast. Typing leaves the story alone until it is
    // saved, and a row's index tells which member it belongs to.
    edit.rows = story.cast.map(({ name, avatar, persona }, index) => ({
      name,
      avatar: avatar || defaultAvatar(index),
      identity: persona,
    }))
    edit.player = { name: story.world.player?.name ?? '', avatar: story.world.player?.avatar || PLAIN_AVATAR }
    // Taken after the default avatars were filled in, so that a default alone isn't saved as a
    // change. It must be a copy: the rows are edited in place, and shared objects would never
    // differ.
    before = copyOf({ rows: edit.rows, player: edit.player })
    panels.castEditor = true
  }

  function shuffleEditName(index: number) {
    const row = edit.rows[index]
    if (row) row.name = randomCastName(row.name, [...edit.rows, edit.player])
  }

  function shuffleEditPlayerName() {
    edit.player.name = randomCastName(edit.player.name, edit.rows)
  }

  async function saveCastEdit() {
    const id = state.story?.id
    if (!id || edit.isSaving) return
    // Unchanged members are sent as well, with an empty `changed`.
    const cast = edit.rows.map((row, index) => ({ index, ...editOf(row, before.rows[index]) }))
    // Only cast names are required; the player's name may stay empty.
    if (cast.some(({ name }) => !name)) return showToast('角色名字不能空着', 'error')
    edit.isSaving = true
    try {
      const player = editOf(edit.player, before.player)
      patchStory((await storyClient.editCast(id, { cast, player })) ?? {}, id)
      // Another story may have been opened during the save, and its editor must not be closed by
      // this one.
      if (state.story?.id === id) panels.castEditor = false
      showToast('名字和头像改好了，下一轮就按新的叫', 'success')
    } catch (failure) {
      // The new names may be stored, so that the old ones are a change, too
      if (!(failure instanceof Refusal)) before = { rows: [] }
      showToast(refusalText(failure, '没保存上，检查网络再试'), 'error')
    } finally {
      edit.isSaving = false
    }
  }

  return { edit, shuffleEditName, shuffleEditPlayerName, saveCastEdit }
}
