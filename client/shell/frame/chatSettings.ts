/*
 * Turns the open chat and its character into plain data for the settings sheet: the header, the
 * rows and the favourite for the home screen. Nothing here changes state; the rows carry
 * callbacks, either from the shell's state or from the chat's own tools. A tool the chat doesn't
 * provide means its row is missing.
 */
import { type Agent, displayedAgent } from '../../../contract/characters/agent.ts'
import { voicePrices } from '../../../contract/money/prices.ts'
import { firstCharacter } from '../../kit/firstCharacter.ts'
import type { MorePanelHero, MorePanelItem } from '../morePanel.ts'
import type { ChatInfo } from '../stores/chatInfo.ts'

/** The open chat, and the actions of the shell's own rows. */
interface ChatSettingsState {
  chat: ChatInfo
  /**
   * Missing when the chat has no character record; the header and the rows for remark and relation
   * then go too.
   */
  agent?: Agent
  isFavourite: boolean
  readsAloud: boolean
  close: () => void
  editRemark: () => void
  toggleAutoRead: () => void
  toggleFavourite: () => void
}

/**
 * The user's own remark wins over the name, and empty strings fall through to the next choice.
 */
export const shownName = ({ remark, name }: Agent) => remark || name || 'TA'

export function heroOf(chat: ChatInfo, record?: Agent): MorePanelHero | undefined {
  // Tested before displayedAgent, which is given an existing record only.
  if (!record) return undefined
  const agent = displayedAgent(record)
  // An intro of nothing but spaces is still chosen over the description, then trimmed to empty and
  // replaced by the standard sentence.
  return {
    avatarImage: agent.avatarImage ?? '',
    name: shownName(agent),
    sign: (agent.intro || agent.description || '').trim() || '这个人很神秘，什么都没留下',
    days: chat.days || '刚认识',
  }
}

/** The rows in their order; a row for something that the chat doesn't offer is left out. */
export function settingsRows(state: ChatSettingsState): MorePanelItem[] {
  const { chat, agent, close } = state
  const { tools } = chat

  /** A row that navigates closes the sheet first. */
  function link(label: string, open?: () => void): MorePanelItem | undefined {
    // This makes an optional tool enough to decide about its row: no function, no row.
    if (!open) return undefined
    // The sheet is closed before the action runs, so that it doesn't lie over what the action
    // opens.
    const follow = () => {
      close()
      open()
    }
    return { label, type: 'link', onClick: follow }
  }

  // The order here is the order on the sheet. Rows that don't apply stay as undefined until the
  // end, which keeps the list readable in one piece.
  const rows: (MorePanelItem | undefined)[] = [
    agent && { label: '备注', type: 'link', value: agent.remark || '未设置', onClick: state.editRemark },
    agent && { label: '关系', type: 'link', value: chat.rel || '刚认识' },
    link(`${agent ? shownName(agent) : chat.name || 'TA'}的朋友圈`, tools.goMoments),
    link('设置语音', tools.voiceSetting),
    link('聊天背景', tools.setBackground),
    tools.autoRead && chat.slug
      ? {
          label: '自动朗读',
          sub: `每次 ${voicePrices.reading} 积分`,
          type: 'switch',
          checked: state.readsAloud,
          onClick: state.toggleAutoRead,
        }
      : undefined,
    link('历史消息', tools.toggleHistory),
    link('情绪时间线', tools.showEmotionTimeline),
    tools.toggleSplitAction && {
      label: '动作与说话分开',
      type: 'switch',
      checked: tools.splitActionActive,
      onClick: tools.toggleSplitAction,
    },
    tools.toggleNoSplit && {
      label: '聊天不分段',
      sub: '开启后整段回复只在一条气泡里显示',
      type: 'switch',
      checked: tools.noSplitActive,
      onClick: tools.toggleNoSplit,
    },
    {
      label: state.isFavourite ? '取消收藏' : '收藏到首页',
      type: 'switch',
      checked: state.isFavourite,
      onClick: state.toggleFavourite,
    },
    link('清空聊天', tools.clearChat),
    link('导出聊天', tools.exportChat),
  ]
  // Takes out only undefined, so each condition above must yield undefined, not false or an empty
  // string, when its row is absent.
  return rows.filter((row) => row !== undefined)
}

/** A favourite as the home screen draws it: a picture when there is one, else an emoji or letter. */
export function favouriteOf({ name, slug, avatar = '', avatarImage, emoji }: ChatInfo) {
  // The marker '__img__' says the picture is fetched by slug: 'a b' gives
  // /api/skills/a%20b/avatar. Any other avatar is text and serves as the emoji when none is set.
  // The marker itself must never be shown, so there the first character of the name takes over,
  // and 👤 if the name is empty.
  const isUploaded = avatar === '__img__'
  return {
    name,
    avatar,
    avatarImage: avatarImage || (isUploaded ? `/api/skills/${encodeURIComponent(slug)}/avatar` : ''),
    emoji: emoji || (isUploaded ? '' : avatar) || firstCharacter(name) || '👤',
  }
}
