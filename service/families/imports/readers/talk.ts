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

function markOf(line: string, form: RegExp) {
  const found = form.exec(line.slice(0, 160))
  if (!found?.groups) return undefined
  return {
    speaker: speakerOf(found.groups.name ?? ''),
    time: found.groups.time,
    rest: line.slice(found[0].length),
  }
}

/** Finds out from the first lines how the text marks its messages, and who may speak. */
async function markingOf(text: string) {
  const sample: string[] = []
  for (const line of linesOf(text)) if (line && sample.push(line) === SAMPLE_LINES) break
  const tallies = []
  for (const form of markForms) {
    const counts = new Map<string, number>()
    for (const line of sample) {
      const speaker = markOf(line, form)?.speaker
      if (speaker) counts.set(speaker, (counts.get(speaker) ?? 0) + 1)
    }
    tallies.push({ form, counts, total: [...counts.values()].reduce((sum, count) => sum + count, 0) })
    await breathe()
  }
  const most = Math.max(...tallies.map(({ total }) => total))
  const timed = tallies.slice(0, TIMED_FORMS).find(({ total }) => total > 0 && total * 3 >= most)
  if (timed) return { form: timed.form, maySpeak: () => true }

  // An assistant's answers are full of "注意：" and headings, which are no speakers
  const sided = tallies.find(({ counts }) => counts.has(SELF) && counts.has(ASSISTANT))
  if (sided)
    return { form: sided.form, maySpeak: (speaker: string) => speaker === SELF || speaker === ASSISTANT }

  const best = tallies.find(({ total }) => total === most)
  if (!best || most === 0 || (!best.counts.has(SELF) && most * 4 < sample.length)) return undefined
  const ranked = [...best.counts].sort((one, other) => other[1] - one[1])
  const speakers = new Set(
    ranked.filter(([, count], rank) => rank < 2 || count > 2).map(([speaker]) => speaker),
  )
  return { form: best.form, maySpeak: (speaker: string) => speaker === SELF || speakers.has(speaker) }
}

const onlyTime = new RegExp(String.raw`^[-—\s]{0,20}${time}[-—\s]{0,20}$`)

/** None when nobody is marked as speaking. */
export async function readTalk(text: string): Promise<Message[]> {
  const marking = await markingOf(text)
  if (!marking) return []
  const messages: Message[] = []
  let open: (Omit<Message, 'content'> & { words: ReturnType<typeof growingText> }) | undefined
  let at: number | undefined
  const close = () => {
    if (!open) return
    const { words, ...message } = open
    const content = words
      .toString()
      .trim()
      .replace(/\n-{3,10}$/, '')
      .trimEnd()
    if (content) addMessage(messages, { ...message, content })
  }
  for (const line of linesOf(text)) {
    const divider = momentOf(onlyTime.exec(line)?.groups?.time)
    const mark = divider ? undefined : markOf(line, marking.form)
    if (divider) at = divider
    else if (mark && marking.maySpeak(mark.speaker)) {
      close()
      open = { speaker: mark.speaker, words: growingText('\n'), at: momentOf(mark.time) ?? at }
      open.words.add(mark.rest)
    } else open?.words.add(line)
    await breathe()
  }
  close()
  return messages
}
