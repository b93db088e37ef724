import { Readable } from 'node:stream'
import { Refusal } from '../../../guards/refusal.ts'
import { breathe } from '../breathe.ts'
import { cutShort, type Message, momentOf, tooMuch } from './conversation.ts'
import { isHeaderRow, messagesOfRows } from './records.ts'

const PIECE = 32 * 1024
/** A row is held whole, and each of its cells takes far more memory than it has letters. */
const MOST_COLUMNS = 1000

async function* piecesOf(text: string) {
  for (let at = 0, end = 0; at < text.length; at = end) {
    end = at + PIECE
    if (/[\ud800-\udbff]/.test(text[end - 1] ?? '')) end++ // Both halves of an emoji
    yield Buffer.from(text.slice(at, end))
    await breathe()
  }
}

/** Without a header the words are the last cell, and the speaker is the first that isn't the time. */
function guessedRow(cells: string[]) {
  const before = cells.slice(0, -1)
  return {
    content: cells.at(-1),
    time: before.find(momentOf),
    speaker: before.find((cell) => !momentOf(cell)),
  }
}

async function* recordsOf(rows: AsyncIterable<string[]>) {
  let header: string[] | undefined
  let isFirst = true
  for await (const cells of rows) {
    if (isFirst && isHeaderRow(cells)) header = cells
    else
      yield header
        ? Object.fromEntries(cells.slice(0, header.length).map((cell, column) => [header?.[column], cell]))
        : guessedRow(cells)
    isFirst = false
  }
}

/** CSV with commas, semicolons or tabs. */
export async function readTable(text: string): Promise<Message[]> {
  const { parse } = await import('csv-parse')
  const [firstLine = ''] = text.slice(0, 2000).split('\n')
  const delimiter = ['\t', ',', ';'].find((char) => firstLine.includes(char))
  const parser = parse({
    delimiter,
    relax_quotes: true,
    relax_column_count: true,
    skip_empty_lines: true,
    cast(cell, { index }) {
      if (index >= MOST_COLUMNS) throw tooMuch()
      return cell
    },
  })
  try {
    return await messagesOfRows(recordsOf(Readable.from(piecesOf(text)).pipe(parser)))
  } catch (failure) {
    throw failure instanceof Refusal ? failure : cutShort()
  }
}
