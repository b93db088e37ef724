import { askConfirm } from '../../shell/notices/notices.ts'

/** Asks before a removal that takes more than the pressed piece: several pictures, or words beside a picture. */
export async function mayRemove(pictures: number, hasWords: boolean) {
  if (pictures + Number(hasWords) < 2) return true
  const what = hasWords ? '文字和图片' : `${pictures} 张图片`
  return askConfirm(`这条消息的${what}会一起删除，确定吗？`, { icon: '🗑️', title: '删除消息', danger: true })
}
