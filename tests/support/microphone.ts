import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { wavOf } from '../../contract/chat/wav.ts'
import { SAMPLE_RATE, speakLocally } from '../../service/engines/localVoice.ts'
import { findChromium } from '../../tools/ready.mjs'

const WAV_HEADER_BYTES = 44

/** A WAV file in which the local voice says the text. */
export const spoken = async (text: string) =>
  (await speakLocally(text, { variant: 'm3', pitch: 50, rate: 200 })).bytes

/** A browser whose microphone hears the sentence and three seconds of silence, in a loop. */
export async function launchWithMicrophone(sentence: string, folder: string) {
  const speech = new Int16Array((await spoken(sentence)).slice(WAV_HEADER_BYTES).buffer)
  const samples = new Int16Array(speech.length + SAMPLE_RATE * 3)
  samples.set(speech, SAMPLE_RATE / 2)
  const file = join(folder, 'utterance.wav')
  await writeFile(file, wavOf(samples, SAMPLE_RATE))
  return chromium.launch({
    executablePath: findChromium(),
    args: [
      '--use-fake-ui-for-media-stream',
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-audio-capture=${file}`,
    ],
  })
}
