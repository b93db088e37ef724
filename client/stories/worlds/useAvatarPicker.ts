import type { StoryCore } from '../page/pageState.ts'
import { otherAvatar } from './castNaming.ts'

/** The picker's target is a person of the wizard's proposal or a row of the cast editor. */
export function useAvatarPicker({ panels }: StoryCore) {
  let target: { avatar: string } | undefined

  function openAvatarPicker(person: { avatar: string }) {
    target = person
    panels.avatarPicker = true
  }

  function applyAvatarPick(avatar: string) {
    if (target) target.avatar = avatar
    target = undefined
    panels.avatarPicker = false
  }

  const currentAvatar = () => target?.avatar ?? ''

  return {
    openAvatarPicker,
    applyAvatarPick,
    currentAvatar,
    randomAvatar: () => applyAvatarPick(otherAvatar(currentAvatar())),
  }
}
