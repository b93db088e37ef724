// Actions on all of the account's data on this device. Each returns the result message to show.
import { listOf, numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { formatTime, localDate } from '../../kit/time.ts'
import { reloadAfter } from '../../shell/app/reloadAfter.ts'
import { exportLocalSettings, importLocalSettings } from '../../shell/backup/snapshot.ts'
import { failureText, Refusal } from '../../shell/requests/replies.ts'
import { checked, slow } from '../../shell/requests/requestTable.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { takeRestoredBlocks } from '../../shell/stores/blockedCharacters.ts'
import { forgetChat } from '../../shell/stores/forgetChat.ts'

export interface DataOutcome {
  isDone: boolean
  text: string
}

const RELOAD_AFTER_MS = 1500

const remove = checked(recordOf, (path: string) => ['sets', 'DELETE', path], slow)
const upload = checked(recordOf, (form: FormData) => ['makes', 'POST', '/api/user/import', form], slow)

const done = (text: string): DataOutcome => ({ isDone: true, text: `✅ ${text}` })
const failed = (text: string): DataOutcome => ({ isDone: false, text: `❌ ${text}` })

const MAYBE_CLEARED = '没有收到回应，数据可能已经清除，请联网后再试一次'

/** `unanswered`: what to say when nobody knows whether the service has done it. */
async function attempt(fallback: string, work: () => Promise<string>, unanswered?: string) {
  try {
    return done(await work())
  } catch (failure) {
    if (!(failure instanceof Refusal)) return failed(unanswered ?? failureText(failure, fallback))
    const [first] = listOf(failure.reply.failed)
    return failed(failure.message || textOf(recordOf(first).error) || fallback)
  }
}

function removeRecords(...beginnings: string[]) {
  for (const key of deviceStorage.keys())
    if (beginnings.some((beginning) => key.startsWith(beginning))) deviceStorage.remove(key)
}

/** If private chats stayed on the device, the next save would send them back to the service. */
function forgetChats() {
  forgetChat()
  removeRecords('rerev_private_chat_', 'rerev_damaged_chat_', 'plaza_trial_msgs_v1_')
}

/** Group chats, and what is known here of characters: it would show them, or pass to new ones of the same name. */
const ofCharacters = [
  'wx_my_agents', // The next start would bring them back
  'rerev_home_skills_cache_v1',
  'rerev_favorites_v1',
  'rerev_auto_read_agents',
  'zq_remarks',
  'zq_blocked_',
  'wx_zq_',
  'rerev_damaged_groups',
  'st_unsent_', // Typed in stories, which go as well
  'rerev_open_request_story-book', // Else the same book, published anew, would count as already there
]

/** The service writes the file, but group chats and more are only on this device. */
const sendLocalPart = checked(
  recordOf,
  () => ['sets', 'POST', '/api/user/export/prepare', { localstorage: exportLocalSettings() }],
  slow,
)

/** A service that doesn't ask for the device's part writes the file without it. */
const prepareExport = () =>
  sendLocalPart().catch((failure) => {
    if (!(failure instanceof Refusal && failure.status === 404)) throw failure
  })

export async function exportAllData(unsupported: string, day = localDate()): Promise<DataOutcome> {
  const bridge = window.AndroidBridge
  if (!bridge?.downloadFile) return failed(unsupported)
  return attempt('导出失败', async () => {
    await prepareExport()
    bridge.downloadFile?.(
      '/api/user/export/file',
      `rerev_backup_${day}_${formatTime(Date.now(), 'HHmmss')}.json`,
    )
    return '已开始下载到「下载」目录'
  })
}

export const importBackup = (file: File) =>
  attempt('导入失败', async () => {
    const form = new FormData()
    form.append('file', file, file.name || 'backup.json')
    const { personas, messages, blocked, localstorage } = await upload(form)
    takeRestoredBlocks(blocked)
    agentStore.reset() // The next screen that needs the agents loads them anew
    if (importLocalSettings(localstorage) > 0) reloadAfter(RELOAD_AFTER_MS)
    return `已恢复 ${numberOf(personas)} 个角色、${numberOf(messages)} 条消息`
  })

export const clearAllChats = () =>
  attempt(
    '清除失败',
    async () => {
      const { cleared } = await remove('/api/user/clear-all')
      forgetChats()
      return `已清除 ${numberOf(cleared)} 个角色的聊天记录`
    },
    MAYBE_CLEARED,
  )

/** Ends in a reload. */
export const resetAll = () =>
  attempt(
    '重置失败',
    async () => {
      await remove('/api/user/reset')
      forgetChats()
      removeRecords(...ofCharacters)
      reloadAfter(RELOAD_AFTER_MS)
      return '已重置，请重启应用'
    },
    MAYBE_CLEARED,
  )
