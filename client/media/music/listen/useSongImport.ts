/*
 * Uploads picked audio files as local songs and keeps a text about the progress for the page. Each
 * file's length is measured in the browser before its upload, and the callback runs once at the
 * end if at least one file got through.
 */
import { ref } from 'vue'
import { failureText } from '../../../shell/requests/replies.ts'
import { musicClient } from '../musicClient.ts'

const MOST_FILES = 30
const PROBE_MS = 4000

/** The file's length in seconds; 0 when the browser can't tell in time. */
async function probeAudioDuration(file: File): Promise<number> {
  let address = ''
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    address = URL.createObjectURL(file)
    // The `await` matters: without it `finally` would revoke the address before the audio element
    // had read the file.
    return await new Promise((resolve) => {
      const audio = new Audio()
      audio.preload = 'metadata'
      audio.addEventListener('loadedmetadata', () =>
        resolve(Number.isFinite(audio.duration) ? audio.duration : 0),
      )
      audio.addEventListener('error', () => resolve(0))
      // Whichever comes first, metadata, error or this timer, settles the promise; later calls to
      // `resolve` have no effect.
      timer = setTimeout(resolve, PROBE_MS, 0)
      audio.src = address
    })
  } catch {
    return 0
  } finally {
    clearTimeout(timer)
    if (address) URL.revokeObjectURL(address)
  }
}

/**
 * Only the last extension is cut from the title: `a.b.mp3` becomes `a.b`.
 */
const uploadLocalSong = async (file: File) =>
  musicClient.upload(file, file.name.replace(/\.[^.]*$/, ''), await probeAudioDuration(file))

/** Imports files one after another; one that fails doesn't stop the rest. */
export function useSongImport(onImported: () => unknown) {
  const isImporting = ref(false)
  const importStatus = ref('')

  async function importLocalSongs(picked: File[]) {
    const files = picked.slice(0, MOST_FILES)
    if (files.length === 0) return
    isImporting.value = true
    let imported = 0
    let lastError = ''
    for (const [place, file] of files.entries()) {
      importStatus.value = `正在导入 ${place + 1}/${files.length}…`
      try {
        await uploadLocalSong(file)
        imported++
      } catch (failure) {
        lastError = failureText(failure, '导入失败')
      }
    }
    isImporting.value = false
    // Two successes and a failure give `已导入 2 首，` followed by the last error; a part that is false
    // or empty is dropped.
    importStatus.value = [imported > 0 && `已导入 ${imported} 首`, lastError].filter(Boolean).join('，')
    if (imported > 0) onImported()
  }

  return { isImporting, importStatus, importLocalSongs }
}
