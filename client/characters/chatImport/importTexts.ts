/*
 * Holds the texts of the import screen and the choice of conversations made in advance. Its
 * functions keep no state, so the same input, with the same clock for the choice, gives the same
 * result.
 */
import type { CommitResult, ParsedConversation } from '../../../contract/characters/imports.ts'
import { DAY_MS, localDate } from '../../kit/time.ts'
import type { CommitMode } from './chatImportClient.ts'

const RECENT_MS = 30 * DAY_MS
const MOST_PRESELECTED = 200
const KB = 1024

const sourceLabels = new Map([
  ['chatgpt', 'ChatGPT'],
  ['claude', 'Claude'],
  ['deepseek', 'DeepSeek'],
  ['generic', '通用'],
  ['text', '文本'],
])

/**
 * An unknown source is shown as it came, and an empty one as 未知.
 */
const sourceLabel = (source: string) => sourceLabels.get(source) ?? (source || '未知')

/**
 * 1536 bytes give "1.5 KB"; exactly 1024 already count as KB.
 */
export function sizeText(bytes: number): string {
  if (bytes < KB) return `${bytes} B`
  return bytes < KB * KB ? `${(bytes / KB).toFixed(1)} KB` : `${(bytes / KB / KB).toFixed(1)} MB`
}

/**
 * A text that is no date is cut to ten characters, and a missing one stays empty.
 */
export function dayText(time = ''): string {
  const moment = Date.parse(time)
  return Number.isNaN(moment) ? time.slice(0, 10) : localDate(moment)
}

/** "ChatGPT · 12 条 · 2026-03-05" */
export const metaText = (source: string, count: number, date: string) =>
  [sourceLabel(source), `${count} 条`, date].filter(Boolean).join(' · ')

/** The recent conversations, or all when none is recent. */
export function preselectRecent(conversations: ParsedConversation[], now = Date.now()): number[] {
  // A missing or unreadable date gives NaN, which is never below the limit; a future date gives a
  // negative age and counts as recent.
  const recent = conversations.filter(({ created_at = '' }) => now - Date.parse(created_at) < RECENT_MS)
  return (recent.length > 0 ? recent : conversations).slice(0, MOST_PRESELECTED).map(({ idx }) => idx)
}

/**
 * Zero counts drop out, except for the imported ones: 3 imported, 0 skipped and 1 failed give "新增
 * 3 段档案，失败 1 段".
 */
export function commitText({ imported, skipped, failed, created }: CommitResult, mode: CommitMode): string {
  const names = mode === 'character' ? created.map(({ name }) => name) : []
  return [
    `新增 ${imported} 段档案`,
    skipped && `跳过 ${skipped} 段`,
    failed && `失败 ${failed} 段`,
    names.length > 0 && `创建 ${names.length} 个角色：${names.join('、')}`,
  ]
    .filter(Boolean)
    .join('，')
}
