/*
 * Holds the state for exporting, importing, clearing and resetting the user's data. The work
 * itself is done by the functions of `localData`, which answer with `isDone` and a text to show.
 * Export and import put that text on a line of their own, while clearing and resetting each get a
 * separate dialog that has to be opened first.
 */
import { reactive, ref } from 'vue'
import {
  clearAllChats,
  type DataOutcome,
  exportAllData,
  importBackup,
  resetAll,
} from '../../account/backup/localData.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { useLateNotice } from '../../shell/notices/useLateNotice.ts'

const EXPORT_LINE_MS = 3000

interface Surroundings {
  /** The day in the exported file's name. */
  day: () => string
  imported: () => unknown
  cleared: () => unknown
}

/** A dialog that asks before `action` and stays open when it fails. */
function confirmedAction(action: () => Promise<DataOutcome>, done?: () => unknown) {
  const dialog = reactive({ isOpen: false, isBusy: false, line: '', open, run })

  function open() {
    // Drops the error line of an earlier attempt.
    Object.assign(dialog, { isOpen: true, line: '' })
  }

  async function run() {
    Object.assign(dialog, { isBusy: true, line: '' })
    const { isDone, text } = await action()
    dialog.isBusy = false
    if (!isDone) {
      dialog.line = text
      return
    }
    // The dialog closes and the toast appears before `done` runs, and `done` isn't awaited.
    dialog.isOpen = false
    showToast(text, 'success')
    done?.()
  }

  return dialog
}

export function useDataActions({ day, imported, cleared }: Surroundings) {
  const exportLine = ref('')
  const importLine = ref('')
  const isImporting = ref(false)
  const exportTimer = useTimeout()
  const tellLate = useLateNotice()

  async function exportAll() {
    const { isDone, text } = await exportAllData('当前版本不支持直接导出，请更新 App 后重试', day())
    exportLine.value = text
    // A failure text stays on show. The timer of an earlier successful export could still be
    // running and would wipe it.
    if (!isDone) return exportTimer.stop()
    exportTimer.start(EXPORT_LINE_MS, () => {
      exportLine.value = ''
    })
  }

  async function importFile(file: File) {
    importLine.value = ''
    isImporting.value = true
    const { isDone, text } = await importBackup(file)
    importLine.value = text
    tellLate(text)
    // `isImporting` stays set until the caller's follow-up has finished.
    if (isDone) await imported()
    isImporting.value = false
  }

  return {
    exportLine,
    importLine,
    isImporting,
    exportAll,
    importFile,
    clearing: confirmedAction(clearAllChats, cleared),
    resetting: confirmedAction(resetAll),
  }
}

export type DataActions = ReturnType<typeof useDataActions>
