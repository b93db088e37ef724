/*
 * Lets a screen pick or remove the chat background of one target, where the scope decides how it
 * is stored. A picked file is compressed to a data address and then stored; removing sends an
 * empty value down the same path. Either way a short notice tells the outcome, and `onChanged`
 * runs only after a success.
 */
import { ref, watch } from 'vue'
import { useBriefly } from '../../kit/useBriefly.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import type { ChatBackground } from './chatBackground.ts'
import { compressBackground } from './compressBackground.ts'
import { readGroupBackgrounds, setGroupBackground } from './groupBackgrounds.ts'
import { setSkillBackground } from './skillBackgrounds.ts'

const NOTICE_MS = 2000
const UNUSABLE = '图片格式不支持或图片已损坏'

/** An agent ("chat"), a group ("zq") or a skill character ("skill"). */
export type BackgroundScope = 'chat' | 'zq' | 'skill'

export interface BackgroundTarget {
  id: string | number
  name?: string
  avatarImage?: string | null
  chatBackground?: ChatBackground
}

export function useBackgroundPicker(
  scope: () => BackgroundScope,
  target: () => BackgroundTarget,
  onChanged: () => void,
) {
  const isGroup = () => scope() === 'zq'
  /** As it was when the target was handed over. */
  const current = ref('')
  const [notice, tell] = useBriefly('', NOTICE_MS)

  watch(
    target,
    ({ id, chatBackground }) => {
      // A group's background is looked up in the device storage; the target's own field counts
      // only for the other scopes.
      current.value = (isGroup() ? readGroupBackgrounds().per[id] : chatBackground) ?? ''
    },
    { immediate: true },
  )

  /** The target may be a stub or outdated, so only the one field is written into the stored agent. */
  async function store(id: string, chatBackground: ChatBackground): Promise<boolean> {
    if (isGroup()) return setGroupBackground(id, chatBackground)
    if (scope() === 'skill') return setSkillBackground(id, chatBackground)
    return (await agentStore.patchAgent(id, { chatBackground })).status === 'ok'
  }

  async function choose(file: File) {
    // Taken before the compression, so a target handed over meanwhile doesn't change which id is
    // written.
    const id = String(target().id)
    try {
      const isStored = await store(id, await compressBackground(file))
      // For a group, false means that the device refused the write. A picture that can't be
      // decoded rejects instead and ends in the catch below.
      if (!isStored) return tell(isGroup() ? '存储空间不足，背景未保存' : UNUSABLE)
    } catch {
      return tell(UNUSABLE)
    }
    tell(isGroup() ? '✅ 已为该群聊设置背景' : '✅ 已为该角色设置背景')
    onChanged()
  }

  async function remove() {
    try {
      if (!(await store(String(target().id), ''))) return tell('移除背景失败')
    } catch {
      return tell('移除背景失败')
    }
    tell('已移除背景')
    onChanged()
  }

  return { current, notice, choose, remove }
}
