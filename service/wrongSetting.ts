/** Something that the owner of the service has to put right. The message is one sentence: the setting and the mend. */
export class WrongSetting extends Error {}

const FULL = ['ENOSPC', 'EDQUOT', 13]
const another = 'or name another folder in DATA_DIR.'

/** By the system's names and SQLite's numbers. The data folder is all that a start writes. */
const folderTroubles: [codes: unknown[], sentence: string][] = [
  [FULL, `The disk of the data folder is full: free some space, ${another}`],
  [
    ['EACCES', 'EPERM', 'EROFS', 'EISDIR', 8, 10, 14],
    `The files in the data folder can't be read and written: mend their access rights or the disk, ${another}`,
  ],
  [[11, 26], `service.sqlite in the data folder is damaged: put back a copy of the folder, ${another}`],
  [[5], `Another program keeps service.sqlite in the data folder busy: end it, ${another}`],
]

function codeOf(failure: unknown) {
  const { errcode, code } = (failure ?? {}) as { errcode?: number; code?: string }
  return errcode === undefined ? code : errcode & 0xff // The higher bits tell details
}

export const isDiskFull = (failure: unknown) => FULL.some((code) => code === codeOf(failure))

/** The sentence for a failed start; undefined when the owner can't mend it. */
export function mendOf(failure: unknown): string | undefined {
  if (failure instanceof WrongSetting) return failure.message
  return folderTroubles.find(([codes]) => codes.includes(codeOf(failure)))?.[1]
}

const QUIET_MS = 10 * 60_000
const saidAt = new Map<string, number>()

/**
 * Puts a failure on the console. One that the owner can mend becomes its sentence, and that not again for ten minutes:
 * on a full disk every job and request fails.
 */
export function logFailure(what: string, failure: unknown) {
  const sentence = mendOf(failure)
  if (!sentence) return console.error(what, failure)
  const last = saidAt.get(sentence)
  if (last !== undefined && performance.now() - last < QUIET_MS) return
  saidAt.set(sentence, performance.now())
  console.error(sentence)
}

/** Runs a part of the start. What the owner can mend ends the program with one sentence: a stack trace would bury it. */
export function startOrExplain<Started>(start: () => Started): Started {
  try {
    return start()
  } catch (failure) {
    const sentence = mendOf(failure)
    if (!sentence) throw failure
    console.error(sentence)
    process.exit(1)
  }
}
