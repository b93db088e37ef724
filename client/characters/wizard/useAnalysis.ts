/*
 * Runs the analysis of the imported chat and exposes its progress as reactive state. A run
 * estimates the effort, sends the one long analysis request and polls for progress beside it until
 * the answer arrives. One abort controller per run ties these together: it is aborted when the run
 * ends or when the owning scope is disposed. Only one run can be active at a time.
 */
import { onScopeDispose, reactive } from 'vue'
import { analysisResultOf } from '../../../contract/characters/imports.ts'
import { deriveSlug } from '../../../contract/characters/slugs.ts'
import { type Fields, numberOf, optionalNumber, textOf } from '../../../contract/fields.ts'
import { sleep } from '../../kit/time.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import type { CreateForm } from './useCreateForm.ts'
import { wizardClient } from './wizardClient.ts'

const POLL_MS = 1500
/** The rest of the bar fills when the result arrives. */
const MOST_POLLED_PERCENT = 95

/** 1 analysis, 2 merge, 3 summary. */
function stageOf(phase: string): number | undefined {
  // Expects lower case, which showProgress provides: "SEGMENT_1" arrives here as "segment_1" and
  // gives 1. An unknown phase gives undefined, and the stage shown before stays.
  if (phase.startsWith('segment') || phase === 'analysis') return 1
  if (phase.startsWith('merge')) return 2
  return phase === 'summary' ? 3 : undefined
}

export function useAnalysis(form: CreateForm) {
  const state = reactive({
    isRunning: false,
    isFinished: false,
    percent: 0,
    statusLine: '',
    stage: 0,
    chunks: 1,
    estimate: '',
    /** Why the last run gave no result; still readable once its alert is gone. */
    failure: '',
    result: analysisResultOf({}),
  })
  let current: AbortController | undefined
  onScopeDispose(() => current?.abort())

  async function estimate(text: string) {
    try {
      const reply = await wizardClient.estimate(text)
      // A missing or zero count is taken as one chunk. A failed estimate only shows a toast, and
      // the run goes on without it.
      state.chunks = numberOf(reply.chunks) || 1
      state.estimate = textOf(reply.estimated_text)
    } catch {
      showToast('评估分析失败', 'error')
    }
  }

  function showProgress(progress: Fields) {
    const total = numberOf(progress.total)
    const done = optionalNumber(progress.current)
    // A total of zero or none is skipped, as it can't be divided by; a current of 0 is a real
    // value and passes.
    if (total && done !== undefined) {
      // With a total of 10, a current of 3 gives 30, a later 2 would give 20 but leaves 30, and 10
      // gives 100, which is capped at 95.
      state.percent = Math.max(state.percent, Math.min(MOST_POLLED_PERCENT, Math.round((done * 100) / total)))
    }
    state.statusLine = textOf(progress.message) || '分析中...'
    state.stage = stageOf(textOf(progress.phase).toLowerCase()) ?? state.stage
  }

  async function followProgress(slug: string, run: AbortSignal) {
    while (!run.aborted) {
      const progress = await wizardClient.progress(slug).catch(() => undefined)
      // The run may have ended during the request, and this late progress would overwrite the
      // finished bar.
      if (run.aborted) return
      if (progress) showProgress(progress)
      else showToast('轮询进度失败', 'error')
      if (progress?.phase === 'done') return
      await sleep(POLL_MS)
    }
  }

  function fail(text: string) {
    state.failure = text
    window.alert(text)
  }

  /** True when the result is there. */
  async function runAnalysis(parsed_text: string): Promise<boolean> {
    if (state.isRunning) return false
    Object.assign(state, {
      isRunning: true,
      isFinished: false,
      failure: '',
      stage: 0,
      percent: 5,
      statusLine: '准备分析...',
    })
    // Read before the first await, so edits made during the estimate don't change what is sent.
    const { name, basic_info, impression } = form
    const slug = deriveSlug(name)
    const run = new AbortController()
    current = run
    try {
      await estimate(parsed_text)
      // The estimate takes no signal, so a page left meanwhile is noticed here, before the long
      // request is sent.
      run.signal.throwIfAborted()
      const answer = wizardClient.analyse({ slug, name, parsed_text, basic_info, impression }, run.signal)
      void followProgress(slug, run.signal)
      const reply = await answer
      Object.assign(state, { percent: 100, statusLine: '分析完成！', stage: 3 })
      // The result may lie under data or be the reply itself.
      if (reply.error) fail(`分析失败: ${textOf(reply.error)}`)
      else Object.assign(state, { result: analysisResultOf(reply.data ?? reply), isFinished: true })
    } catch (failure) {
      if (run.signal.aborted) return false // The page was left
      const text = `分析请求失败: ${failureText(failure, '网络错误')}`
      fail(text)
      showToast(text, 'error')
    } finally {
      // Stops the polling after success and failure too; the analysis request has already settled
      // by then.
      run.abort()
      state.isRunning = false
    }
    return state.isFinished
  }

  return { state, runAnalysis }
}

export type AnalysisState = ReturnType<typeof useAnalysis>['state']
