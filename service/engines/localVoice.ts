import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Synthesizer } from '@echogarden/espeak-ng-emscripten'
import { wavOf } from '../../contract/chat/wav.ts'
import { ModelFailure } from './failure.ts'
import type { Sound } from './media.ts'

/** All that the local synthesizer can vary. */
export interface LocalVoice {
  /** Such as "f3" or "m2". An unknown one silently sounds like the plain voice. */
  variant: string
  /** 0 to 99. At 0, 50 and 99 "m3" speaks at 64, 94 and 161 Hz, "f3" at 132, 185 and 311 Hz. */
  pitch: number
  /** 175 gives 3.6 syllables a second, 220 gives 4.6. */
  rate: number
}

export const SAMPLE_RATE = 22_050
/** Synthesis blocks the thread, so it runs clause by clause and other requests get their turn in between. */
const CLAUSE = /[^，。！？；：,!?;\n]{1,60}[，。！？；：,!?;\n]*/gu
/** The silence after a clause, in samples: the synthesizer leaves none at the end of a text. */
const PAUSE = Math.round(SAMPLE_RATE * 0.16)

/** The synthesizer reads these syllables as English unless they are given as phonemes. */
const misread: [RegExp, string][] = [
  [/[兄凶胸匈汹]/g, '[[S;jong55]]'],
  [/[雄熊]/g, '[[S;jong35]]'],
  [/[穷琼穹]/g, '[[tS;hjong35]]'],
  [/[窘炯迥]/g, '[[tS;jong214]]'],
]

const digitByDigit = (number: string) =>
  number.replace(/\d/g, (digit) => '零一二三四五六七八九'.charAt(+digit))

/** The clauses of a text as the synthesizer needs them. It would obey markup, and read some symbols out in English. */
export function clausesOf(text: string): string[] {
  const plain = text
    .replace(/(?<!\d)\d{4}(?=年)/g, digitByDigit)
    .replace(/(\d{1,9}(?:\.\d{1,9})?)[%％]/g, '百分之$1')
    .replace(/[~～…]+/g, '，')
    .replace(/[^\p{L}\p{N}\s，。！？、；：,.!?;:'-]/gu, ' ')
  return (plain.match(CLAUSE) ?? [])
    .filter((clause) => /[\p{L}\p{N}]/u.test(clause))
    .map((clause) =>
      misread.reduce((done, [pattern, phonemes]) => done.replace(pattern, phonemes), clause.trim()),
    )
}

let loading: Promise<Synthesizer> | undefined

function synthesizer() {
  loading ??= import('@echogarden/espeak-ng-emscripten')
    .then(async ({ default: load }) => new (await load()).eSpeakNGWorker())
    .catch((failure) => {
      loading = undefined
      console.error(failure)
      throw new ModelFailure('本机语音没能启动，请稍后再试')
    })
  return loading
}

/** Mandarin speech from this machine, as a WAV file. A text without words gives a short silence. */
export async function speakLocally(text: string, { variant, pitch, rate }: LocalVoice): Promise<Sound> {
  const engine = await synthesizer()
  const pieces: Int16Array[] = []
  for (const clause of clausesOf(text)) {
    if (pieces.length) {
      pieces.push(new Int16Array(PAUSE))
      await nextTurn()
    }
    // Another request may have spoken in between
    engine.set_voice(`cmn+${variant}`)
    engine.set_pitch(pitch)
    engine.set_rate(rate)
    engine.synthesize(clause, (samples) => {
      if (samples) pieces.push(samples.slice())
    })
  }
  const speech = new Int16Array(pieces.reduce((sum, { length }) => sum + length, PAUSE))
  let end = 0
  for (const piece of pieces) {
    speech.set(piece, end)
    end += piece.length
  }
  return { bytes: wavOf(speech, SAMPLE_RATE), type: 'audio/wav' }
}
