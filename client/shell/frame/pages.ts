/*
 * Answers what the frame asks about a page: its bar colours, whether it has a top bar, its title,
 * and where back leads. The answers come from the path, in places the query, and for a title the
 * chat record that is handed in; nothing here keeps state. Colours and back targets are looked up
 * by whole path first, then by the beginning of the path, and end in a default, so an unlisted
 * page still gets an answer.
 */
import type { LocationQuery } from 'vue-router'
import type { ChatInfo } from '../stores/chatInfo.ts'

/** Where the user is, as far as bars and the back key need to know. */
export interface Page {
  path: string
  query: LocationQuery
}

/** Colours of the status bar and the top bar, by day and by night. */
interface PageColours {
  day: string
  night: string
}

/**
 * `satisfies` checks that each entry has both colours, yet keeps the literal keys, from which
 * Family is derived. A misspelt family in the tables below is thus a type error.
 */
const families = {
  paper: { day: '#F4EFE3', night: '#0B0D0B' },
  paperGreen: { day: '#F4EFE3', night: '#0A0E0C' },
  charPaper: { day: '#F5F6F8', night: '#0B0D0B' },
  white: { day: '#FFFFFF', night: '#0B0D0B' },
  policy: { day: '#FFFFFF', night: '#0E0F12' },
  ink: { day: '#0B0D0B', night: '#0B0D0B' },
  intro: { day: '#0B0E14', night: '#0B0E14' },
  game: { day: '#111111', night: '#111111' },
  story: { day: '#111111', night: '#111111' },
  storyPlaza: { day: '#0C0A08', night: '#0C0A08' },
  study: { day: '#070707', night: '#070707' },
  customer: { day: '#0A090C', night: '#0A090C' },
} satisfies Record<string, PageColours>

type Family = keyof typeof families

/**
 * Whole paths only: '/album' is paper, while '/album/7' isn't found here and ends up white.
 * Families without a list are reached by a beginning or as the default.
 */
const pagesOf: Partial<Record<Family, string[]>> = {
  paper: [
    '/settings',
    '/square',
    '/credits',
    '/characters',
    '/edit',
    '/wallet',
    '/listen-together',
    '/proactive',
    '/gamecenter',
    '/agent',
    '/plaza',
    '/album',
    '/components',
    '/diary-letters',
    '/life',
    '/import',
    '/voice-square',
    '/me',
    '/profile',
    '/settings-hub',
  ],
  paperGreen: ['/music-player', '/pet-panel'],
  ink: ['/developer', '/ai-games'],
  customer: ['/customer-service'],
  story: ['/story'],
  storyPlaza: ['/story-plaza'],
  study: ['/my-study'],
}

/**
 * The lists turned round, from path to family. A path listed under two families would silently
 * take the later one. The cast is needed because Object.entries types its keys as plain strings.
 */
const familyOfPath = new Map(
  Object.entries(pagesOf).flatMap(([family, paths]) => paths.map((path) => [path, family as Family])),
)

/**
 * The closing slash is part of the match, so '/intro' alone isn't covered. The first entry that
 * fits wins.
 */
const familyOfBeginning: [string, Family][] = [
  ['/char/', 'charPaper'],
  ['/intro/', 'intro'],
  ['/game/', 'game'],
  ['/policy/', 'policy'],
]

/**
 * Takes the path first and the table entry second, so that it can be handed straight to `find`. It
 * reads only the first item of an entry, which lets tables with different second items share it.
 */
const beginsWith =
  (path: string) =>
  ([beginning]: readonly [string, ...unknown[]]) =>
    path.startsWith(beginning)

export function routeStatusBarPalette(path: string): PageColours {
  // '/char/lin' isn't in the map but begins with '/char/', so it gets charPaper. '/chat/lin' fits
  // neither table and gets white.
  const family = familyOfPath.get(path) ?? familyOfBeginning.find(beginsWith(path))?.[1] ?? 'white'
  return families[family]
}

const darkPages = ['/story', '/story-plaza', '/my-study', '/customer-service', '/developer']

/** Dark by day, too, so that its bar needs light text. */
export const isDarkPage = (path: string) => darkPages.includes(path) || /^\/(intro|game)\//.test(path)

/**
 * Compared as whole paths, so '/' stands for the home screen alone and doesn't take the bar from
 * every page.
 */
const pagesWithoutBar = [
  '/plaza',
  '/ai-games',
  '/gamecenter',
  '/realname',
  '/',
  '/memory',
  '/shop',
  '/widgets',
  '/components',
  '/badges',
  '/moments',
  '/private-chat',
  '/proactive',
  '/listen-together',
  '/music-player',
  '/agent-detail',
  '/personalize',
  '/create',
  '/me',
  '/profile',
  '/credits-detail',
  '/settings-hub',
  '/wallet',
]

/** False where the screen has a header of its own. */
export function hasTopBar({ path, query }: Page): boolean {
  // Decided by the tab before the list is asked: '/agent?tab=list' has the bar, and '/agent' with
  // another tab or none hasn't.
  if (path === '/agent') return query.tab === 'list'
  // 'account' has no closing slash in the pattern, so '/account' itself matches as well as the
  // paths below it. The game patterns need the slash.
  return !pagesWithoutBar.includes(path) && !/^\/(account|game\/|widgets-game\/)/.test(path)
}

/** Pages whose bar has a style of its own: a cover-like title for the album, a left-aligned one for the stages. */
export function barVariant(path: string): 'album' | 'stage' | undefined {
  if (path === '/album') return 'album'
  return ['/voice-square', '/plaza', '/customer-service'].includes(path) ? 'stage' : undefined
}

export const isChatPage = (path: string) => path.startsWith('/chat/')
export const isStoryPage = (path: string) => path === '/story' || path.startsWith('/story/')

const fallbackOf = new Map([
  ['/profile', '/me'],
  ['/settings', '/me'],
  ['/settings-hub', '/me'],
  ['/credits-detail', '/settings-hub'],
  ['/private-chat', '/agent?tab=list'],
  ['/agent-detail', '/agent?tab=list'],
  ['/story', '/story-plaza'],
  ['/wechat', '/chat-access'],
  ['/qq', '/chat-access'],
])

/**
 * Asked only after the whole paths. '/account' has no closing slash, so that the page itself is
 * covered along with those below it.
 */
const fallbackOfBeginning = [
  ['/account', '/settings-hub'],
  ['/game/', '/gamecenter'],
  ['/widgets-game/', '/widgets'],
] as const

/** Where back leads from a page that was opened directly. The address of the character editor names the place itself. */
export function backFallbackRoute({ path, query }: Page): string {
  // A query value can be a string, null, or an array when the key is repeated. Flattening treats
  // them alike and takes the first: '?back=/a&back=/b' gives '/a'.
  const [named] = [query.back].flat()
  // A value that doesn't start with '/' is passed over, and the editor then falls through to '/',
  // having no entry in the tables.
  if (path === '/edit' && named?.startsWith('/')) return named
  return fallbackOf.get(path) ?? fallbackOfBeginning.find(beginsWith(path))?.[1] ?? '/'
}

/**
 * Titles that depend on the path alone. Those that need the query or the chat are settled in
 * pageTitle before this map is asked.
 */
const titles = new Map([
  ['/private-chat', '私聊'],
  ['/agent', '智能体'],
  ['/create', '创建新角色'],
  ['/edit', '编辑角色'],
  ['/characters', '我的角色'],
  ['/me', '我的'],
  ['/profile', '个人资料'],
  ['/profile-old', '账户与数据'],
  ['/policy/user-agreement', '用户服务协议'],
  ['/policy/privacy-policy', '隐私政策'],
  ['/policy/disclaimer', '免责声明与使用提示'],
  ['/settings', '设置'],
  ['/customer-service', '反馈与帮助'],
  ['/credits', '积分'],
  ['/square', '活动'],
  ['/shop', '充值'],
  ['/developer', '开发者'],
  ['/music-player', '音乐'],
  ['/listen-together', '一起听'],
  ['/plaza', '广场'],
  ['/story-plaza', '故事广场'],
  ['/pet-panel', '桌宠'],
  ['/memory', '记忆库'],
  ['/moments', '朋友圈'],
  ['/life', '生活'],
  ['/chat-access', '聊天接入'],
  ['/wechat', '微信接入'],
  ['/qq', 'QQ 接入'],
])

export function pageTitle({ path, query }: Page, chat: ChatInfo): string {
  // The key's presence decides, not its value: '?studio' without a value counts too.
  if (path === '/voice-square') return 'studio' in query ? '声音化妆间' : '声音广场'
  // Here the query carries the title itself. An empty one falls through to the title in the map.
  if (path === '/life' && query.full) return String(query.full)
  // Only on the chat route: `chatInfo` outlives the chat and may still say "typing"
  if (isChatPage(path)) return chat.typing ? '正在输入…' : chat.name || '聊天'
  if (path === '/diary-letters') return query.tab === 'letters' ? '信件' : '日记'
  if (path.startsWith('/album')) return '相册'
  if (isStoryPage(path)) return '故事'
  return titles.get(path) ?? (path.startsWith('/policy/') ? '协议与隐私' : 'vu')
}
