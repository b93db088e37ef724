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

/** Only what the user has changed: another device may have changed the other. */
const changesOf = (face: Face, before?: Face): Partial<Face> => ({
  ...(face.name !== before?.name && { name: face.name }),
  ...(face.avatar !== before?.avatar && { avatar: face.avatar }),
})
const isChange = (face: Partial<Face>) => face.name !== undefined || face.avatar !== undefined

interface CastEditRow extends Face {
  identity: string
}

export function useCastEditor({ state, panels, joined, closeSheets, patchStory }: StoryCore) {
  /** As the editor opened, so that a save leaves alone what the user didn't touch. */
  let before = { rows: [] as CastEditRow[], player: { name: '', avatar: '' } }
  const edit = reactive({ rows: [] as CastEditRow[], player: { name: '', avatar: '' }, isSaving: false })

  joined.openCastEditor = () => {
    const { story } = state
    if (!story || story.god || state.isBusy) return
    closeSheets()
    panels.functions = false
    edit.rows = story.cast.map(({ name, avatar, persona }, index) => ({
      name,
      avatar: avatar || defaultAvatar(index),
      identity: persona,
    }))
    edit.player = { name: story.world.player?.name ?? '', avatar: story.world.player?.avatar || PLAIN_AVATAR }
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
    const rows = edit.rows.map(({ name, avatar }) => ({ name: name.trim(), avatar }))
    if (rows.some(({ name }) => !name)) return showToast('角色名字不能空着', 'error')
    const cast = rows.map((row, index) => ({ index, ...changesOf(row, before.rows[index]) })).filter(isChange)
    edit.isSaving = true
    try {
      const typed = changesOf({ ...edit.player, name: edit.player.name.trim() }, before.player)
      const player = isChange(typed) ? typed : undefined
      patchStory((await storyClient.editCast(id, { cast, player })) ?? {}, id)
      if (state.story?.id === id) panels.castEditor = false
      showToast('名字和头像改好了，下一轮就按新的叫', 'success')
    } catch (failure) {
      // The new names may be stored, so that the old ones are a change, too
      if (!(failure instanceof Refusal)) before = { rows: [], player: { name: '', avatar: '' } }
      showToast(refusalText(failure, '没保存上，检查网络再试'), 'error')
    } finally {
      edit.isSaving = false
    }
  }

  return { edit, shuffleEditName, shuffleEditPlayerName, saveCastEdit }
}
