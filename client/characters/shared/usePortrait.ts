/*
 * Keeps one character's reference portrait, its analysed traits and a status line in reactive
 * state. Reading probes for the picture first and asks for the analysis only when there is one.
 * Upload, deletion and a repeated analysis all go through send, which hands the service's answer
 * on only while the same character is open; most of them then read the portrait afresh.
 */
import { type MaybeRefOrGetter, reactive, toValue, watch } from 'vue'
import type { PortraitAnalysis } from '../../../contract/characters/skill.ts'
import { optionalText, recordOf } from '../../../contract/fields.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { askConfirm } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { pictureClient, portraitPath } from './pictureClient.ts'

type PortraitStep = 'load' | 'upload' | 'delete' | 'analyse'

/** The texts of the status line; each editor has its own. `note` and `error` are the service's words. */
interface PortraitWording {
  uploaded: (note?: string) => string
  deleted: string
  analysing: string
  analysed: (note?: string) => string
  notAnalysed: (error?: string) => string
  failed: (reason: string) => string
  /** Also called when a request got no response. */
  onRequestFailure?: (step: PortraitStep, reason: string) => void
}

export const portraitTraits = ['性别', '年龄', '脸型', '发型发色', '体型', '服装风格'] as const

/**
 * Takes the overall description and the six traits from a reply and drops its other fields. A
 * number becomes text, so an age of 25 is kept as "25".
 */
function analysisOf(reply: unknown): PortraitAnalysis {
  const fields = recordOf(reply)
  const textIn = (value: unknown) => (typeof value === 'number' ? String(value) : optionalText(value))
  return Object.fromEntries(['人物描述', ...portraitTraits].map((trait) => [trait, textIn(fields[trait])]))
}

async function wordsOf(response: Response) {
  // A body that isn't JSON yields no words instead of throwing, so the caller can still judge the
  // response by its HTTP status.
  const { note, error } = recordOf(await response.json().catch(() => undefined))
  return { note: optionalText(note), error: optionalText(error) }
}

export type Portrait = ReturnType<typeof usePortrait>

/** The reference portrait of a character. It is dropped when `key` changes; the owner calls `load` for the new one. */
export function usePortrait(key: MaybeRefOrGetter<string>, wording: PortraitWording) {
  const latest = useLatest()
  let shown = ''
  const state = reactive({
    address: '',
    analysis: undefined as PortraitAnalysis | undefined,
    status: '',
    isStatusOk: false,
  })

  function dropPortrait() {
    latest.cancel()
    state.address = ''
    state.analysis = undefined
  }

  function clear() {
    dropPortrait()
    state.status = ''
  }
  // Runs within the key's assignment, so that a load called straight after it isn't cancelled by a
  // late clear.
  watch(() => toValue(key), clear, { flush: 'sync' })

  async function read() {
    const owner = toValue(key)
    dropPortrait()
    if (!owner) return
    const isLatest = latest.begin()
    try {
      const probe = await pictureClient.probePortrait(owner)
      // A character without a portrait is an ordinary case: the state stays empty and nothing is
      // reported.
      if (!probe.ok || !isLatest()) return
      // Kept for remove, which sends it along so that the service can tell which portrait the user
      // meant.
      shown = probe.headers.get('etag') ?? ''
      // The time makes the address differ on each read; the path alone is the same after an
      // upload, and the browser could go on showing the old picture.
      state.address = `${portraitPath(owner)}?t=${Date.now()}`
      const response = await pictureClient.readAnalysis(owner)
      const analysis = response.ok ? analysisOf(await response.json()) : undefined
      if (isLatest()) state.analysis = analysis
    } catch (failure) {
      if (isLatest()) wording.onRequestFailure?.('load', failureText(failure, '网络错误'))
    }
  }

  function load() {
    // Only load clears the status. The changes below call read directly, so their "in progress"
    // text stays until the outcome replaces it.
    state.status = ''
    return read()
  }

  function showStatus(status: string, isStatusOk = false) {
    Object.assign(state, { status, isStatusOk })
  }

  /** Sends a change; `take` gets the response unless another character has been opened meanwhile. */
  async function send(
    step: PortraitStep,
    request: (owner: string) => Promise<Response>,
    take: (isDone: boolean, words: { note?: string; error?: string }) => Promise<void> | void,
  ) {
    const owner = toValue(key)
    if (!owner) return
    try {
      const response = await request(owner)
      const words = await wordsOf(response)
      // The key may have changed while the request ran, and the answer must not touch the state of
      // the character opened since. In the failure branch the status line is guarded alike, but
      // onRequestFailure is told either way.
      if (owner === toValue(key)) await take(response.ok, words)
    } catch (failure) {
      const reason = failureText(failure, '网络错误')
      if (owner === toValue(key)) showStatus(wording.failed(reason))
      wording.onRequestFailure?.(step, reason)
    }
  }

  async function upload(file: File) {
    showStatus('上传中...')
    await send(
      'upload',
      (owner) => pictureClient.uploadPortrait(owner, file),
      async (isDone, { note, error }) => {
        if (!isDone) return showStatus(wording.failed(error ?? '上传失败'))
        // Read catches its own request failures, so a portrait that can't be fetched again doesn't
        // turn a successful upload into a failed one.
        await read()
        showStatus(wording.uploaded(note), true)
      },
    )
  }

  async function remove() {
    if (!(await askConfirm('确定删除参考图？', { icon: '🖼️', title: '删除参考图', danger: true }))) return
    const seen = shown
    await send(
      'delete',
      (owner) => pictureClient.deletePortrait(owner, seen),
      async (isDone, { error }) => {
        if (isDone) {
          dropPortrait()
          return showStatus(wording.deleted, true)
        }
        // A refused deletion brings in the portrait that the service holds now, so the next try
        // carries its current tag.
        await read() // Another device may have replaced it
        if (error) showStatus(wording.failed(error))
      },
    )
  }

  async function reanalyse() {
    showStatus(wording.analysing)
    await send('analyse', pictureClient.analysePortrait, async (isDone, { note, error }) => {
      if (!isDone) return showStatus(wording.notAnalysed(error))
      await read()
      showStatus(wording.analysed(note), true)
    })
  }

  return Object.assign(state, { load, upload, remove, reanalyse, clear })
}
