/*
 * Holds the tips for each screen and finds those that belong to a path. usePageGuide takes the
 * list from tipsFor, looks up each tip's marker in the document, and stores the key from doneKeyOf
 * once the guide is finished. Prices in the texts come from the shared price tables, so they
 * follow a change there.
 */
import { dailyPrices, turnPrices } from '../../../contract/money/prices.ts'

export interface PageTip {
  /** Selects the element that the tip is about. */
  marker: string
  /**
   * The character itself, such as 🌙, not a name from lineIcons.
   */
  icon: string
  title: string
  text: string
}

/**
 * All four arguments are strings, so the type checker won't notice two that are swapped.
 */
const tip = (marker: string, icon: string, title: string, text: string): PageTip => ({
  marker,
  icon,
  title,
  text,
})
const turnNote = `每轮对话按记忆档位扣 ${turnPrices.free}–${turnPrices.pro} 积分。`
/**
 * Selects by a data attribute that the screen's template must carry. When no element has it, the
 * guide skips the tip after its retries.
 */
const pg = (name: string) => `[data-pg="${name}"]`

/** A route that ends with a slash covers all paths below it. */
const tipsByRoute: Record<string, PageTip[]> = {
  '/': [
    tip('.ph-moon', '🌙', '昼夜切换', '点月亮切换白天/夜晚主题，全局配色和聊天背景会一起变。'),
    tip(
      pg('home-grid'),
      '📦',
      '桌面整理',
      '长按任意图标可拖动排序，把常用功能放在顺手的位置，还能建文件夹。',
    ),
    tip(pg('home-add'), '➕', '添加角色到首页', '点这个加号，把喜欢的角色添加到首页收藏区，随时点开就聊。'),
  ],
  '/private-chat': [
    tip(pg('pc-plus'), '➕', '快捷面板', `输入框旁的 ＋ 里能发红包、转账、图片等，聊得更丰富。${turnNote}`),
    tip(pg('pc-msg'), '👆', '长按消息', '长按任意消息可以引用、复制、编辑或撤回，管理自己的话。'),
    tip(pg('pc-top'), '🔊', '右上角功能', '顶栏有自动朗读等开关，右上角还能查看更多操作。'),
  ],
  '/chat/': [
    tip(
      '[data-feature="chat-more"]',
      '⋯',
      '三点菜单',
      `右上角三点里有设置背景、设置语音、直达 TA 的朋友圈等隐藏功能。${turnNote}`,
    ),
    tip('.cv-share-toggle', '📤', '分享对话', '顶栏这个按钮能把这段对话生成一张分享卡片，保存到相册发朋友。'),
    tip(pg('cv-bubble'), '🔊', '再听一遍', '点 AI 的消息气泡，会浮现小喇叭，可以重听这条的朗读。'),
  ],
  '/settings': [
    tip(pg('set-memory'), '📈', '补充记忆', '把关于角色的新信息、回忆细节写进去，TA 会记住并更懂你。'),
    tip(pg('set-creative'), '🎨', '创造力', '调节角色回复的创造力：越高越天马行空，越低越稳重。'),
    tip(pg('set-backup'), '☁️', '云备份', '在数据管理里可以备份/恢复角色与设置，换机不怕丢。'),
  ],
  '/square': [
    tip(pg('sq-checkin'), '☀️', '每日签到', '今日任务卡里可直接签到：连续签到天数越多，奖励积分越多。'),
    tip(pg('sq-tabs'), '🛍️', '活动与商店', '这里的几个分页：活动、抽奖、每日任务、积分商城，都能赚/花积分。'),
  ],
  '/profile': [
    tip(pg('pf-realname'), '🪪', '实名认证', '完成实名认证保护账号安全，解锁更多功能。'),
    tip(pg('pf-export'), '📦', '数据管理', '可以把全部数据导出成 JSON 备份到本地，换手机前先导一份。'),
  ],
  '/voice-square': [
    tip(
      pg('vs-tabs'),
      '🗂️',
      '三大分区',
      '顶部克隆/设计/我的创作三个分区：克隆是复制声音，设计是一句话生成音色，我的创作管理你发布的。',
    ),
    tip(
      pg('vs-optimize'),
      '✨',
      '智能优化',
      '描述音色时点「智能优化」，AI 会把大白话变成更专业的音色描述，生成效果更好。',
    ),
    tip(pg('vs-apply'), '🧑', '用于角色', '音色行里的这个图标，可以把音色直接设为某个角色的播报语音。'),
    tip(pg('vs-mineonly'), '👤', '只看我发布的', '工具行这个人形图标，切换「广场全部 / 只有我发布的」音色。'),
  ],
  '/moments': [
    tip(
      '.mpr-cta',
      '💌',
      '开启朋友圈',
      `给角色开启朋友圈后，TA 每天会记录生活发动态（每天扣 ${dailyPrices.moments} 积分），可以点赞评论。`,
    ),
    tip('.mfd-gear', '⚙️', '角色朋友圈设置', '右上角齿轮是角色朋友圈的管理入口：开启、暂停、只看某个人。'),
    tip(pg('mt-visitors'), '👀', '谁来过', '看看有哪些 AI 偷偷访问过你的朋友圈。'),
  ],
}

/**
 * An empty list means that the screen has no guide, and usePageGuide then doesn't start one.
 */
export function tipsFor(path: string): PageTip[] {
  // '/chat/' covers '/chat/lin', and '/settings' doesn't cover '/settings-hub'. '/' ends with a
  // slash too and begins every path, so without its exception the home tips would show on screens
  // that have none.
  const covers = (route: string) =>
    route === path || (route !== '/' && route.endsWith('/') && path.startsWith(route))
  // The first route that covers the path wins, in the order in which the table is written.
  return Object.entries(tipsByRoute).find(([route]) => covers(route))?.[1] ?? []
}

/** The stored key that says a screen's guide is finished; all character chats share one. */
export const doneKeyOf = (path: string) =>
  `rerev_pg_done_${(path.split('/')[1] || 'home').replace(/[^\w-]/g, '_')}` as const
