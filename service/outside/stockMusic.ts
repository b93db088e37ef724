// Stands in for the stock-music host: every ambient track is a short loop, synthesized when it is asked for.
import { Hono } from 'hono'
import { encodeWavPcm16 } from '../../contract/chat/wav.ts'
import { type AmbientSceneKey, ambientSceneKeys } from '../../contract/play/story.ts'
import { type AuthEnv, loggedIn } from '../guards/authentication.ts'
import { Refusal } from '../guards/refusal.ts'
import { pick, seededRandom } from '../random.ts'

export const stockMusicAddress = '/outside/stock-music'

const RATE = 11_025
const SECONDS = 16
const NOTE_SECONDS = 2.5

const major = [0, 2, 4, 7, 9, 12]
const minor = [0, 3, 5, 7, 10, 12]
/** The keynote in hertz, the scale in semitones, and how many notes a loop has. */
const moods: Record<AmbientSceneKey, [root: number, scale: number[], notes: number]> = {
  horror: [110, [0, 1, 6, 7, 13], 6],
  suspense: [131, [0, 2, 3, 7, 8], 12],
  calm: [196, major, 10],
  happy: [262, major, 24],
  sad: [165, minor, 8],
  epic: [147, minor, 24],
  era: [208, [0, 4, 7, 9, 11], 12],
  town: [220, major, 16],
  vast: [147, [0, 2, 7, 12, 14], 6],
  hospital: [175, [0, 5, 7, 12], 8],
  default: [185, major, 12],
}

function loopOf(scene: AmbientSceneKey, id: string) {
  const [root, scale, notes] = moods[scene]
  const random = seededRandom(id)
  const length = RATE * SECONDS
  // Whole cycles of the drone, and notes that ring on into the beginning, leave no seam
  const samples = new Float32Array(length)
  for (let at = 0; at < length; at++) {
    samples[at] =
      Math.sin((2 * Math.PI * root * at) / RATE) * (0.09 + 0.04 * Math.sin((4 * Math.PI * at) / length))
  }
  for (let note = 0; note < notes; note++) {
    const step = (4 * Math.PI * root * 2 ** (pick(scale, random) / 12)) / RATE
    const start = Math.floor((note * length) / notes)
    const ringing = RATE * NOTE_SECONDS
    for (let at = 0; at < ringing; at++) {
      const left = 1 - at / ringing
      const place = (start + at) % length
      samples[place] =
        (samples[place] ?? 0) + Math.sin(step * at) * 0.3 * Math.min(1, at / 300) * left * left * left
    }
  }
  return encodeWavPcm16(samples, RATE)
}

export function stockMusic() {
  return new Hono<AuthEnv>().get('/music/:id/:file', loggedIn, (c) => {
    const { id, file } = c.req.param()
    const scene = ambientSceneKeys[Number(/^(\d\d?)0[1-5]$/.exec(id)?.[1]) - 1]
    if (!scene || file !== `${id}.mp3`) throw new Refusal(404, '没有这首曲子')
    // Players go by the content, not by the ending of the address
    return c.body(loopOf(scene, id), 200, {
      'content-type': 'audio/wav',
      'cache-control': 'private, max-age=86400',
    })
  })
}
