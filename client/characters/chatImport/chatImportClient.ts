/*
 * Lists the calls of the chat import: parse turns a file or pasted text into a job, commit imports
 * chosen conversations of that job, and the others read and delete stored archives. Each has its
 * own timeout, from 20 seconds for the list to ten minutes for a commit.
 */
import { formOf, json, queryOf } from '../../shell/requests/requestTable.ts'

export type CommitMode = 'archive' | 'character'

/**
 * Messages asked for in one detail call; the offset says how many to pass over.
 */
const PAGE = 100

export const chatImportClient = {
  parse: json(
    (input: File | string) => [
      'makes',
      'POST',
      '/api/chat-import/parse',
      typeof input === 'string' ? { text: input, filename: 'paste.txt' } : formOf('file', input),
    ],
    { timeout: 90_000 },
  ),
  /** Waited for long: every new character means an analysis. A repeat waits for the same import and gets its result. */
  commit: json(
    (body: { job_id: string; ids: number[]; mode: CommitMode; names: Record<string, string> }) => [
      'makes',
      'POST',
      '/api/chat-import/commit',
      body,
    ],
    { timeout: 600_000 },
  ),
  list: json(() => ['GET', '/api/chat-import/list'], { timeout: 20_000 }),
  detail: json(
    (id: string, offset?: number) => [
      'GET',
      `/api/chat-import/detail${queryOf({ id, offset, limit: PAGE })}`,
    ],
    {
      timeout: 30_000,
    },
  ),
  remove: json((id: string) => ['makes', 'DELETE', '/api/chat-import/detail', { id }], { timeout: 20_000 }),
}
