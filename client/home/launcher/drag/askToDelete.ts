/*
 * Asks before a block leaves the home screen, then removes it. The question depends on the kind of
 * block and says how it can be brought back. A folder is dissolved, while an app or widget is
 * filtered out of the layout; for a game, a delete request follows.
 */
import { deviceStorage } from '../../../kit/storage.ts'
import { askConfirm } from '../../../shell/notices/notices.ts'
import { send } from '../../../shell/requests/send.ts'
import { launcherApp } from '../../apps/launcherApps.ts'
import { photoKey } from '../../widgets/photoKey.ts'
import { dissolveFolder, folderName, isGame, type Layout } from '../layout/folders.ts'
import type { LauncherBlock } from '../records.ts'
import type { Launcher } from '../useLauncher.ts'

function questionFor(block: LauncherBlock, { folders }: Layout): string {
  if (block.type === 'folder')
    return `解散文件夹「${folderName(folders, block)}」？里面的图标会放回桌面（游戏需在游戏中心重新下载）。`
  if (block.type === 'widget') {
    // The photo is what adding the widget again won't bring back, so the question mentions it when
    // there is one.
    const hasPhoto = deviceStorage.text(photoKey(block.id)) !== undefined
    return `删除该小组件？删除后可到【组件页】重新添加找回${hasPhoto ? '，里面的照片除外' : ''}。`
  }
  const label = block.label || launcherApp(block.appKey)?.label || '图标'
  return isGame(block.appKey)
    ? `删除游戏「${label}」？会同时卸载该游戏，可到【游戏中心】重新下载找回。`
    : `删除「${label}」？删除后可到【设置 → 存储 → 恢复默认图标】找回。`
}

/** Asks about a block that was dropped on the delete strip, and removes it on yes. */
export async function askToDelete(launcher: Launcher, id: string) {
  const find = () => launcher.layout.value.blocks.find((block) => block.id === id)
  const asked = find()
  // A block that is gone or of another type is left alone without a question.
  if (!asked || !['app', 'folder', 'widget'].includes(asked.type)) return
  if (
    !(await askConfirm(questionFor(asked, launcher.layout.value), { icon: '🗑️', title: '删除', danger: true }))
  )
    return

  // Read again after the answer, because the layout may have changed while the question was open,
  // and the earlier one would undo that.
  const layout = launcher.layout.value
  if (asked.type === 'folder') return launcher.change(dissolveFolder(layout, id, launcher.rows.value))
  launcher.change({ ...layout, blocks: layout.blocks.filter((block) => block.id !== id) })
  if (!isGame(asked.appKey)) return
  // The key "game:abc" gives the id "abc".
  const game_id = asked.appKey?.slice('game:'.length)
  // The icon is gone either way; the game centre shows what is still installed
  send(['sets', 'POST', '/api/games/delete', { game_id }]).catch(() => {})
}
