/*
 * Gathers the local error log, the service's own errors and its model metrics into one JSON text
 * and copies it. Both requests run side by side, and a failure of either leaves its field with a
 * substitute, so the report can still be made offline.
 */
import { copyText } from '../kit/clipboard.ts'
import { type ErrorLogRecord, getErrors } from './errorLog.ts'

interface DiagnosticsReport {
  exported_at: string
  app: string
  ua: string
  frontend_errors: ErrorLogRecord[]
  backend_errors: unknown
  llm_cache: string
}

async function reportFrom(path: string): Promise<unknown> {
  const response = await fetch(path)
  // A refused request gives null, while a lost connection or an unreadable body rejects and is
  // left to the caller.
  return response.ok ? response.json() : null
}

/** Everything that helps to find a fault, as text for the clipboard. */
export async function exportDiagnostics(): Promise<{ ok: true; copied: boolean; text: string }> {
  // Each request has its own catch, since a single rejection would make Promise.all reject and
  // lose the whole report.
  const [backendErrors, metrics] = await Promise.all([
    reportFrom('/api/diagnostics/errors').catch((failure) => ({ error: String(failure) })),
    reportFrom('/api/diagnostics/llm-metrics?last=20').catch(() => null),
  ])
  const report: DiagnosticsReport = {
    exported_at: new Date().toISOString(),
    app: window.__APP_VERSION__ ?? '',
    ua: navigator.userAgent,
    frontend_errors: getErrors(),
    backend_errors: backendErrors,
    llm_cache: (metrics as { text?: string } | null)?.text || '（暂无模型调用记录）',
  }
  const text = JSON.stringify(report, null, 2)
  return { ok: true, copied: await copyText(text), text }
}
