// Plain text and Markdown in which each message begins with its speaker.
import { breathe, linesOf } from '../breathe.ts'
import { ASSISTANT, addMessage, type Message, momentOf, SELF, speakerOf } from './conversation.ts'
import { growingText } from './growingText.ts'

const date = String.raw`(?:\d{4}[-/.年]\d{1,2}[-/.月]\d{1,2}日?|\d{1,2}[/.]\d{1,2}[/.]\d{2,4})`
const clock = String.raw`(?:[上下]午|晚上)? ?\d{1,2}:\d{2}(?::\d{2})?(?:\s?[AP]M)?`
const time = `(?<time>${date}(?:,? ?${clock})?|${clock})`
const fullTime = `(?<time>${date},? ?${clock})`
const name = String.raw`(?<name>[^\s:：，。！？,!?"“”<>|*#\-\[][^:：，。！？,!?"“”<|*]{0,29}?)`
const account = String.raw`(?: ?[(（<][\w.@-]{4,60}[)）>])?`

/** The ways to mark a message, the surest first. A text uses one of them; what looks like another is then its words. */
const markForms = [
  // "[2024-03-05 21:30] 林夏：在吗"
  String.raw`^[\[(（]?${time}(?![\d:日]|,? ?${clock})[\])）]?(?: -)?\s{0,3}${name}\s?[:：]`,
  // "2024-03-05 21:30:00 林夏(10001)" or "林夏 2024-03-05 21:30:00" above the words
  String.raw`^${fullTime}\s{1,3}${name}${account}$`,
  String.raw`^${name}\s{1,3}[\[(（]?${fullTime}[\])）]?[:：]?`,
  // "林夏：在吗", "**User:** hello"
  String.raw`^(?:[>-] )?(?:#{1,6} )?(?:\*\*)?${name}(?:\*\*)?\s?(?:：|:(?!//|\d\d))(?:\*\*)?`,
  // "## User", "**林夏**", "【林夏】在吗"
  String.raw`^(?:#{1,6} |\*\*|【)${name}(?:\*\*$|】|$)`,
].map((form) => new RegExp(form))
const TIMED_FORMS = 3
const SAMPLE_LINES = 3000
const DENSE = 0.9

const isSide = (speaker: string) => speaker === SELF || speaker === ASSISTANT

function markOf(line: string, form: RegExp) {
  const found = form.exec(line.slice(0, 160))
  if (!found?.groups) return undefined
  return {
    label: (found.groups.name ?? '').trim().toLowerCase(),
    speaker: speakerOf(found.groups.name ?? ''),
    time: found.groups.time,
    rest: line.slice(found[0].length),
  }
}

type Mark = NonNullable<ReturnType<typeof markOf>>

/** A text has one word for each side: where it is "User:", a line "问：" belongs to an answer. */
function usualLabels(labels: Map<string, { speaker: string; count: number }>) {
  const counts = new Map<string, number>()
  const usual = new Map<string, string>()
  for (const [label, { speaker, count }] of labels) {
    if ((counts.get(speaker) ?? 0) >= count) continue
    counts.set(speaker, count)
    usual.set(speaker, label)
  }
  return { counts, usual, total: [...counts.values()].reduce((sum, count) => sum + count, 0) }
}

/** Finds out from the first lines how the text marks its messages, and who may speak. */
async function markingOf(text: string) {
  const sample: string[] = []
  for (const line of linesOf(text)) if (line && sample.push(line) === SAMPLE_LINES) break
  const tallies = []
  for (const form of markForms) {
    const labels = new Map<string, { speaker: string; count: number }>()
    for (const line of sample) {
      const mark = markOf(line, form)
      if (mark) {
        const { speaker } = mark
        labels.set(mark.label, { speaker, count: (labels.get(mark.label)?.count ?? 0) + 1 })
      }
    }
    tallies.push({ form, ...usualLabels(labels) })
    await breathe()
  }
  const most = Math.max(...tallies.map(({ total }) => total))
  const untimed = tallies.slice(TIMED_FORMS).find(({ total }) => total === most)
  const opener = untimed && markOf(sample[0] ?? '', untimed.form)?.speaker
  // A timetable within a message names no speakers
  const isUntimed = opener && (isSide(opener) || (untimed.counts.get(opener) ?? 0) > 1)
  const timed = tallies
    .slice(0, TIMED_FORMS)
    .find(({ total }) => total > 0 && total * 3 >= most && (total >= most || !isUntimed))
  if (timed) return { form: timed.form, isTimed: true, maySpeak: () => true }

  // An assistant's answers are full of "注意：" and headings, which are no speakers
  const sided = tallies.find(({ counts }) => counts.has(SELF) && counts.has(ASSISTANT))
  if (sided)
    return {
      form: sided.form,
      maySpeak: ({ speaker, label }: Mark) => sided.usual.get(speaker) === label && isSide(speaker),
    }

  const best = tallies.find(({ total }) => total === most)
  if (!best || most === 0 || (!best.counts.has(SELF) && most * 4 < sample.length)) return undefined
  const ranked = [...best.counts].sort((one, other) => other[1] - one[1])
  // Where nearly every line has a speaker, somebody who says little is one, too
  const isDense = most >= DENSE * sample.length
  const speakers = new Set(
    ranked.filter(([, count], rank) => isDense || rank < 2 || count > 2).map(([speaker]) => speaker),
  )
  const maySpeak = ({ speaker, label }: Mark) =>
    isSide(speaker) ? best.usual.get(speaker) === label : speakers.has(speaker)
  return { form: best.form, maySpeak }
}

const onlyTime = new RegExp(String.raw`^[-—\s]{0,20}${time}[-—\s]{0,20}$`)

/** None when nobody is marked as speaking. */
export async function readTalk(text: string): Promise<Message[]> {
  const marking = await markingOf(text)
  if (!marking) return []
  const messages: Message[] = []
  let open:
    | (Omit<Message, 'content'> & { words: ReturnType<typeof growingText>; isDated: boolean })
    | undefined
  let at: number | undefined
  const close = () => {
    if (!open) return
    const content = open.words
      .toString()
      .trim()
      .replace(/\n-{3,10}$/, '')
      .trimEnd()
    if (content) addMessage(messages, { speaker: open.speaker, content, at: open.at })
  }
  let before = ''
  for (const line of linesOf(text)) {
    const time = onlyTime.exec(line)?.groups?.time
    // Between messages a date stands apart or in dashes; one within a message is somebody's words
    const isApart = marking.isTimed || !before || time !== line || /:/.test(line)
    const divider = isApart && !open?.isDated ? momentOf(time) : undefined
    before = line
    const mark = divider ? undefined : markOf(line, marking.form)
    if (divider) at = divider
    else if (mark && marking.maySpeak(mark)) {
      close()
      const own = momentOf(mark.time)
      open = { speaker: mark.speaker, words: growingText('\n'), at: own ?? at, isDated: own !== undefined }
      open.words.add(mark.rest)
    } else open?.words.add(line)
    await breathe()
  }
  close()
  return messages
}
