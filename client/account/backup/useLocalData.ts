/*
 * Runs the export, import and deletion of local data for the page. Each action awaits its function
 * from `localData.ts` and puts the returned text into the one shared `message`, so the latest
 * outcome replaces the one before.
 */
import { ref } from 'vue'
import { askConfirm } from '../../shell/notices/notices.ts'
import { useLateNotice } from '../../shell/notices/useLateNotice.ts'
import { clearAllChats, exportAllData, importBackup } from './localData.ts'

/** The block "本机数据" of the backup section. */
export function useLocalData() {
  const message = ref('')
  const tellLate = useLateNotice()

  return {
    message,
    async exportAll() {
      message.value = (await exportAllData('当前版本不支持直接导出')).text
    },
    async importFile(file: File) {
      message.value = '正在导入…'
      message.value = (await importBackup(file)).text
      tellLate(message.value)
    },
    async clearChats() {
      const isSure = await askConfirm(
        '将清除本机所有角色的聊天记录（含历史归档），角色设定、记忆和群聊保留。确定继续吗？',
        {
          icon: '⚠️',
          title: '清除聊天记录',
          danger: true,
        },
      )
      if (!isSure) return
      // Emptied only after the yes: a cancelled question leaves the earlier outcome on screen, and
      // a confirmed one doesn't show it as the result of this deletion.
      message.value = ''
      message.value = (await clearAllChats()).text
    },
  }
}
