/*
 * Prepares a chat for making one character. An upload, be it a picture or a file, is turned into a
 * text that goes back to the client, which sends it again for the estimate and the analysis. While
 * an analysis runs, its latest progress lies in a map shared with the progress route, under the
 * account and the slug.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import type { AnalysisProgress } from '../../../contract/characters/imports.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody, checkedForm, formFile } from '../../guards/checkedBody.ts'
import { pictureKind } from '../../guards/pictures.ts'
import type { UploadedFile } from '../../guards/requestBody.ts'
import type { Service } from '../../service.ts'
import { chatAnalyst } from './analysis.ts'
import { breathe } from './breathe.ts'
import { OTHER } from './readers/conversation.ts'
import { nothingFound, readFile } from './readers/readFile.ts'
import { readScreenshot } from './screenshots.ts'
import { LONGEST_TRANSCRIPT, transcriptOf } from './transcript.ts'

const PREVIEW = 200

/**
 * Too long a text is cut, not refused, and a missing one becomes empty. The cut comes before the
 * trim: with a limit of 3, two spaces and "abcd" leave just "a".
 */
const short = (most: number) =>
  v.pipe(
    v.optional(v.string(), ''),
    v.transform((text) => text.slice(0, most).trim()),
  )
const Upload = v.object({ file: formFile, slug: short(200), target: short(40) })
const Estimate = v.object({ parsed_text: v.string() })
const Analysis = v.object({
  slug: short(200),
  name: short(100),
  parsed_text: v.pipe(v.string(), v.trim(), v.minLength(1)),
  basic_info: short(2000),
  impression: short(2000),
})

const notRunning: AnalysisProgress = { total: 0, current: 0, message: '', phase: 'idle' }

/** Chats that the user brings along to make a character of: /api/import/. */
export function imports(service: Service) {
  // Each run has an object of its own, so that analyses with the same key can be told apart.
  const running = new Map<string, { progress: AnalysisProgress }>()
  const routes = new Hono<{ Variables: { account: number } }>()
  routes.use(loggedIn)

  async function textOf(account: number, { name, bytes }: UploadedFile, target: string, signal: AbortSignal) {
    // The bytes decide, whatever the file is called.
    if (pictureKind(bytes)) {
      return transcriptOf(await readScreenshot(service, { account, bytes, other: target || OTHER, signal }))
    }
    const { conversations, prose } = await readFile(name, bytes)
    await breathe()
    // Conversations without a time count as 0 and come first, in the order of the file since the
    // sort is stable.
    const inOrder = conversations.toSorted((one, other) => (one.createdAt ?? 0) - (other.createdAt ?? 0))
    // Prose keeps its end when it is too long. An empty prose stays empty and makes the upload
    // answer that nothing was found.
    return prose?.slice(-LONGEST_TRANSCRIPT) ?? transcriptOf(inOrder.flatMap(({ messages }) => messages))
  }

  /** With a `slug` the file is for a character in the making, else the wizard has yet to be opened for it. */
  routes.post('/upload', async (c) => {
    const { file, slug, target } = await checkedForm(c, Upload, { error: '请选择聊天记录文件' })
    const text = await textOf(c.get('account'), file, target, c.req.raw.signal)
    if (!text) throw nothingFound()
    c.header('cache-control', 'no-store') // Keeps the chat out of the stored answers
    return c.json({
      status: 'ok',
      // An emoji counts as one
      char_count: text.replace(/[\u{10000}-\u{10ffff}]/gu, '.').length,
      preview: text.slice(0, PREVIEW),
      parsed_text: text,
      need_analyze: !slug,
    })
  })

  routes.post('/estimate', async (c) => {
    const { parsed_text } = await checkedBody(c, Estimate, { large: true })
    return c.json(chatAnalyst(service, c.get('account')).estimate(parsed_text))
  })

  routes.post('/analyze', async (c) => {
    const { slug, parsed_text, ...subject } = await checkedBody(c, Analysis, {
      large: true,
      error: '没有可以分析的聊天记录',
    })
    // The account is part of the key, so equal slugs of two users don't meet.
    const key = `${c.get('account')}/${slug}`
    const run = { progress: notRunning }
    // A second analysis with the same key takes the place of the first, whose progress is then no
    // longer shown.
    running.set(key, run)
    try {
      // The request's signal goes along, so the analysis can learn that the client has gone.
      const data = await chatAnalyst(service, c.get('account')).analyse(subject, parsed_text, {
        signal: c.req.raw.signal,
        onProgress(progress) {
          run.progress = progress
        },
      })
      return c.json({ status: 'ok', data })
    } finally {
      // An older run that ends late must not remove the entry of the newer one. Failed runs are
      // removed here as well.
      if (running.get(key) === run) running.delete(key)
    }
  })

  // A finished run is forgotten: its "done" would end the polling of the next one before that has begun
  routes.get('/progress/:slug', (c) =>
    c.json(running.get(`${c.get('account')}/${c.req.param('slug')}`)?.progress ?? notRunning),
  )
  return routes
}
