import { albumstore } from '../../shell/stores/album.ts'
import { ITEM_BACKGROUND } from '../launcher/records.ts'

interface LauncherApp {
  key: string
  label: string
  /** Where a tap leads. */
  route: string
  /** Background of the tile, as a CSS value. */
  bg: string
  /** A class of its own, by which a theme can style the tile apart. */
  mark?: string
}

/** The built-in apps, in the order in which a new home screen places them. */
export const launcherApps: readonly LauncherApp[] = [
  { key: 'album', label: '相册', route: '/album', bg: 'linear-gradient(135deg, #FFD3B6, #FFA8A8)' },
  {
    key: 'listen',
    label: '一起听',
    route: '/listen-together',
    bg: 'linear-gradient(135deg, #E0BBFF, #C58FFF)',
  },
  { key: 'plaza', label: '广场', route: '/plaza', bg: 'linear-gradient(135deg, #A8E6CF, #7FD8BE)' },
  {
    key: 'proactive',
    label: '自主发言',
    route: '/proactive',
    bg: 'linear-gradient(135deg, #A9D6FF, #7FB8F0)',
  },
  { key: 'wallet', label: '钱包', route: '/wallet', bg: 'linear-gradient(135deg, #FFD98A, #FFB84D)' },
  { key: 'components', label: '组件', route: '/widgets', bg: 'linear-gradient(135deg, #E3C8FF, #C9A8F5)' },
  { key: 'memory', label: '记忆库', route: '/memory', bg: 'linear-gradient(135deg, #7FB8F0, #4A90D9)' },
  { key: 'moments', label: '朋友圈', route: '/moments', bg: 'linear-gradient(135deg, #A8E6CF, #5BC8A5)' },
  { key: 'life', label: '生活', route: '/life', bg: 'linear-gradient(135deg, #F5C78E, #E8A06B)' },
  {
    key: 'diary_letters',
    label: '信件',
    route: '/diary-letters?tab=letters',
    bg: 'linear-gradient(135deg, #F3A7C0, #E87A9E)',
  },
  {
    key: 'diary',
    label: '日记',
    route: '/diary-letters?tab=diary',
    bg: 'linear-gradient(135deg, #7FB8F0, #4A90D9)',
  },
  { key: 'badges', label: '徽章墙', route: '/badges', bg: 'linear-gradient(135deg, #FFD54F, #FFB300)' },
  {
    key: 'gamecenter',
    label: '游戏中心',
    route: '/gamecenter',
    bg: 'linear-gradient(135deg, #C9A8F5, #8E5FD9)',
  },
  {
    key: 'blackjack',
    label: '21 点',
    route: '/widgets-game/blackjack',
    bg: 'linear-gradient(135deg, #F7B1C2, #E88A9E)',
  },
  {
    key: 'flip',
    label: '记忆翻牌',
    route: '/widgets-game/flip',
    bg: 'linear-gradient(135deg, #8FC3F2, #4A90D9)',
  },
  {
    key: 'chataccess',
    label: '聊天接入',
    route: '/chat-access',
    bg: 'linear-gradient(135deg, #9BE7C4, #4FC08D)',
  },
  {
    key: 'chatimport',
    label: '一键导入',
    route: '/import',
    bg: 'var(--import-tile-bg, #FBF6EC)',
    mark: 'import-tile',
  },
]

export const launcherApp = (key: unknown) => launcherApps.find((app) => app.key === key)

/** The text in the red pill of an app's tile, read at each drawing; empty for none. */
function appBadge(key: string): string {
  const count = key === 'album' ? albumstore.count() : 0
  return count > 99 ? '99+' : count > 0 ? String(count) : ''
}

/** What the grid draws for an app block. */
interface AppTile extends LauncherApp {
  badge: string
  /** Stored markup from outside, for a tile that isn't one of the built-in apps: see `StoredIcon`. */
  icon?: string
}

interface AppBlock {
  appKey?: string
  route?: string
  label?: string
  icon?: string
  bg?: string
}

/** Undefined for a block that leads nowhere: its cells stay empty. */
export function appTile({ appKey = '', route, label, icon, bg }: AppBlock): AppTile | undefined {
  const app = launcherApp(appKey)
  if (app) return { ...app, badge: appBadge(appKey) }
  if (!route) return undefined
  return {
    key: appKey || 'app',
    label: label || '应用',
    route,
    bg: bg || ITEM_BACKGROUND,
    icon,
    badge: '',
  }
}
