/** By day number: 0 is Monday. */
export const dayNames = ['周一', '周二', '周三', '周四', '周五', '周六', '周日']

export function daysLabel(days: number[]) {
  if (days.length === 0) return '无'
  if (dayNames.every((_, day) => days.includes(day))) return '每天'
  // Sorting works in place, so a copy keeps the caller's order of days.
  return [...days]
    .sort((a, b) => a - b)
    .map((day) => dayNames[day] ?? day)
    .join('、')
}

/**
 * Null means that there was no chat yet; 0.5 counts as just now, and from 24 hours on it counts
 * days.
 */
export function lastChatText(hoursAgo: number | null) {
  if (hoursAgo === null) return '还没聊过'
  if (hoursAgo < 1) return '刚聊过'
  const hours = Math.floor(hoursAgo)
  return hours < 24 ? `${hours} 小时前聊过` : `${Math.floor(hours / 24)} 天前聊过`
}
