/**
 * Finds app features for a typed text and gives a short hint for each. The tags, separated by
 * spaces, serve both as search text and, by their first three, as the hint, so their order
 * matters.
 */
const entries = [
  { name: '设置', icon: '⚙️', route: '/settings', tags: '设置 选项 偏好 背景 温度' },
  { name: '相册', icon: '📷', route: '/album', tags: '相册 照片 图片 相框 拍照' },
  { name: '广场', icon: '🌐', route: '/plaza', tags: '广场 角色 社区 发布' },
  { name: '私聊', icon: '💬', route: '/private-chat', tags: '聊天 私聊 对话 消息' },
  { name: '我的角色', icon: '👤', route: '/characters', tags: '角色 我的 列表 管理' },
  { name: '创建角色', icon: '✨', route: '/create', tags: '创建 新建 定制 智能体' },
  { name: '积分', icon: '⭐', route: '/credits', tags: '积分 充值 兑换' },
  { name: '组件', icon: '🧩', route: '/components', tags: '组件 小组件 桌面 时钟 天气' },
  { name: '一起听', icon: '🎧', route: '/listen-together', tags: '音乐 一起听 播放' },
  { name: '主页', icon: '🏠', route: '/', tags: '主页 首页 桌面 返回' },
]

export type Feature = (typeof entries)[number]

/**
 * A blank query ends early, since every text includes the empty string. '角色' finds 广场, 我的角色 and
 * 创建角色, in table order.
 */
export function findFeatures(text: string): Feature[] {
  const query = text.trim().toLowerCase()
  if (!query) return []
  return entries
    .filter(({ name, tags }) => [name, tags].some((one) => one.toLowerCase().includes(query)))
    .slice(0, 6)
}

export const featureHint = ({ tags }: Feature) => tags.split(' ').slice(0, 3).join(' · ') || '打开'
