// Speaks the lines of the first-meeting scene in the official character's voice. Needs the encoder `lame`:
// node tools/art/introVoice.mjs
import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { createServer } from 'vite'

const path = (/** @type {string} */ relative) => fileURLToPath(new URL(relative, import.meta.url))
// The synthesizer is imported on first use, so the module loader has to stay open until the end
const vite = await createServer({
  configFile: false,
  server: { middlewareMode: true, ws: false, watch: null },
  optimizeDeps: { noDiscovery: true },
})
/** @template T @param {string} relative */
const load = async (relative) => /** @type {T} */ (await vite.ssrLoadModule(path(relative)))

/** @type {typeof import('../../service/seeds/people.ts')} */
const { people } = await load('../../service/seeds/people.ts')
/** @type {typeof import('../../contract/characters/slugs.ts')} */
const { officialSlug } = await load('../../contract/characters/slugs.ts')
/** @type {typeof import('../../service/families/voice/presets.ts')} */
const { presets } = await load('../../service/families/voice/presets.ts')
/** @type {typeof import('../../service/engines/localVoice.ts')} */
const { speakLocally } = await load('../../service/engines/localVoice.ts')
/** @type {typeof import('../../contract/chat/speech.ts')} */
const { defaultVoice } = await load('../../contract/chat/speech.ts')

const seeded = people.find(({ slug }) => slug === officialSlug)?.fields.voice
const voice = presets.get((seeded ? JSON.parse(seeded) : defaultVoice).voice_id)
if (!voice) throw new Error('The official character has no preset voice')

const to = path(`../../client/public/intro/${officialSlug}/voice/`)
const lines = JSON.parse(readFileSync(path('../../client/characters/intro/introLines.json'), 'utf8'))
mkdirSync(to, { recursive: true })
for (const [key, text] of Object.entries(lines)) {
  const { bytes } = await speakLocally(text, voice)
  execFileSync('lame', ['--quiet', '-b', '40', '--noreplaygain', '-', `${to}${key}.mp3`], { input: bytes })
}
await vite.close()
