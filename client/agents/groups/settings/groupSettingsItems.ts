/*
 * Builds the rows of a group's settings sheet from the page's present state, with their values and
 * handlers. Sliders and two of the switches go through `change`, which writes to the group and
 * saves it; links only choose the next panel, and the unsplit chat has a toggle of its own. Values
 * are read once per call, so the rows must be built anew to show a change.
 */
import { MOST_ROUNDS } from '../../../../contract/chat/groupChat.ts'
import type { MorePanelItem } from '../../../shell/morePanel.ts'
import type { GroupPage } from '../groupPage.ts'
import { type GroupSettings, settingsOf } from '../groupRecord.ts'
import type { GroupPanel } from '../groupState.ts'
import { saveGroups } from '../groupStore.ts'

/**
 * An input gives its value as text: "35" becomes 35.
 */
const numberIn = ({ target }: Event) => Number((target as HTMLInputElement).value)

/** The rows of the settings sheet. Every change is saved at once, all four values together. */
export function groupSettingsItems({
  currentGroup,
  panel,
  groupNoSplit,
  toggleGroupNoSplit,
}: GroupPage): MorePanelItem[] {
  const group = currentGroup.value
  const settings = settingsOf(group)
  const { proactiveEnabled, aiDialogueEnabled, talkativeness, aiDialogueRounds } = settings

  function change(changed: Partial<GroupSettings>) {
    if (!group) return
    // The change comes last, so it wins over the value read when the rows were built.
    Object.assign(group, settings, changed)
    saveGroups()
  }
  const opens = (next: GroupPanel) => () => {
    panel.value = next
  }
  const openMemberMemories = opens('memories')

  // Talkativeness is stored as a fraction and shown in percent: 0.35 reads 35%, and sliding to 40
  // stores 0.4. Rounding hides float remainders, as 0.29 * 100 is slightly below 29. The row
  // appears only while members may speak unasked.
  const activity: MorePanelItem = {
    key: 'talk',
    label: '活跃度',
    type: 'slide',
    value: `${Math.round(talkativeness * 100)}%`,
    slideLabel: 'AI 发言活跃度（自主发言开启时可用）',
    min: 0,
    max: 100,
    scaleL: '安静',
    scaleR: '活跃',
    onInput: (event) => change({ talkativeness: numberIn(event) / 100 }),
  }
  // Without a group the rows are still built; the member count is then empty text rather than 0.
  return [
    { label: '设置背景', type: 'link', onClick: opens('background') },
    {
      label: '群聊成员',
      type: 'link',
      value: String(group?.memberIds.length || ''),
      onClick: opens('members'),
    },
    {
      key: 'rounds',
      label: '对话轮次',
      type: 'slide',
      value: `${aiDialogueRounds} 轮`,
      slideLabel: 'AI 连续对话轮次',
      min: 1,
      max: MOST_ROUNDS,
      scaleL: '1 轮',
      scaleR: `${MOST_ROUNDS} 轮`,
      onInput: (event) => change({ aiDialogueRounds: numberIn(event) }),
    },
    {
      label: '聊天不分段',
      type: 'switch',
      checked: groupNoSplit(group?.id),
      sub: '开启后本群所有角色的回复都只在一条气泡里显示',
      onClick: () => group && toggleGroupNoSplit(group.id),
    },
    { label: '角色记忆', type: 'link', onClick: openMemberMemories },
    {
      label: '自主发言',
      type: 'switch',
      checked: proactiveEnabled,
      sub: '开启后 AI 会根据聊天氛围主动发起对话',
      onClick: () => change({ proactiveEnabled: !proactiveEnabled }),
    },
    ...(proactiveEnabled ? [activity] : []),
    {
      key: 'watch',
      label: '看戏模式',
      type: 'switch',
      checked: aiDialogueEnabled,
      sub: aiDialogueEnabled ? 'AI 互相对话 · 按条扣积分' : 'AI 之间自动对话互动 · 按条扣积分',
      onClick: () => change({ aiDialogueEnabled: !aiDialogueEnabled }),
    },
  ]
}
