/*
 * Serves the catalogue of voices and the ways to add to it: trying out, rewriting and publishing a
 * description, or uploading and cloning a recording. Every route needs a login, and that account
 * owns and pays for what it orders. An upload has to come first, since its key is what a clone is
 * ordered with; a job then finishes the voice after the answer has gone out. Ids derive from the
 * attempt or the upload, so a repeated order renames its voice instead of adding another.
 */
import { randomUUID } from 'node:crypto'
import { Hono } from 'hono'
import * as v from 'valibot'
import {
  LARGEST_VOICE_SAMPLE,
  LONGEST_VOICE_NAME,
  previewSentence,
} from '../../../../contract/chat/publicVoice.ts'
import { voicePrices } from '../../../../contract/money/prices.ts'
import { sha256Hex } from '../../../digest.ts'
import { engines, type Sound } from '../../../engines/engines.ts'
import { assertAdult } from '../../../guards/adults.ts'
import { loggedIn } from '../../../guards/authentication.ts'
import { checkedBody, checkedForm, formFile } from '../../../guards/checkedBody.ts'
import { Refusal } from '../../../guards/refusal.ts'
import { soundKind } from '../../../guards/sounds.ts'
import { type Bill, paidWork } from '../../../money/paidWork.ts'
import type { Service } from '../../../service.ts'
import { withdrawals } from '../../../store/archive/withdrawals.ts'
import { voices } from '../../../store/characters/voices.ts'
import { files } from '../../../store/files.ts'
import { credits } from '../../../store/money/credits.ts'
import { silenceRoles } from '../../plaza/deletedVoices.ts'
import { reviewByWords } from '../../plaza/review.ts'
import { presets } from '../presets.ts'
import { speaker } from '../speaker.ts'
import { cloneBill, cloning } from './cloning.ts'
import { completedDescription, designedVoice } from './shaping.ts'

const LONGEST_DESCRIPTION = 1000
const SAMPLE = 'voice-sample'
const TAKE_SENTENCE = '你好，这是我说话的声音。今天过得怎么样？想和你慢慢聊一会儿。'
const REWRITING =
  '把用户对一种声音的口语描述改写成给语音合成用的音色描述：写明性别、年龄感、音色质感、音调、语速和语气，保留原意，不超过 60 字，只输出描述本身。'

/**
 * `/voices` counts the slots an account has bought by this category, so changing it would lose
 * sight of earlier purchases.
 */
const slotBill: Bill = { price: voicePrices.slot, category: 'voice_slot', note: '解锁声音槽位' }

// Requests also name a `creator`. It is never read: the login says whose voice it is
const text = (least: number, most: number) =>
  v.pipe(v.string(), v.trim(), v.minLength(least), v.maxLength(most))
/**
 * Trimming comes before the length check, so a name of spaces is refused. A missing intro becomes
 * an empty string.
 */
const naming = { name: text(1, LONGEST_VOICE_NAME), intro: v.optional(text(0, LONGEST_DESCRIPTION), '') }
const Description = v.object({ desc: text(1, LONGEST_DESCRIPTION) })
const Design = v.object({ ...naming, ...Description.entries, attempt: v.optional(text(1, 100)) })
const Clone = v.object({ ...naming, sample_key: text(1, 100) })
const Named = v.object({ id: text(1, 100) })
const Upload = v.object({ file: formFile })

/**
 * `refuseDeletedVoice` tells made voices from presets by this prefix. A key `1a-2b` becomes
 * `voice_1a2b`.
 */
const voiceIdOf = (key: string) => `voice_${key.replaceAll('-', '')}`
/** A published voice stands in everybody's catalogue. */
function checkWords(texts: Record<string, string>) {
  const review = reviewByWords(Object.values(texts).join('\n'))
  if (review.status !== 'approved') throw new Refusal(400, `这个音色${review.reason}，改一改再发布`)
}
const notOwned = () => new Refusal(404, '没有找到你发布的这个音色')
const audioResponse = ({ bytes, type }: Sound) =>
  new Response(Buffer.from(bytes), { headers: { 'content-type': type } })

/** The public catalogue of voices, and designing and cloning new ones. */
export function voiceStudio(service: Service) {
  const { store } = service
  const stored = store.use(voices)
  const withdrawn = store.use(withdrawals)
  const samples = store.use(files)
  const models = engines(service)
  const pay = paidWork(service)
  const { speak } = speaker(service)
  const jobs = cloning(service)
  const routes = new Hono<{ Variables: { account: number } }>()
  // Has to run before the first order: it fails every unfinished voice, and would hit jobs that
  // this process had started itself.
  jobs.failInterrupted()

  routes.get('/voices', loggedIn, (c) => {
    const preset = [...presets].map(([name, { desc }]) => ({ id: name, name, desc }))
    const account = c.get('account')
    const unlocked_slots = store.use(credits).purchases(account, slotBill.category)
    const deleted = withdrawn.deletedVoices(account)
    return c.json({ status: 'ok', preset, items: stored.listedFor(account), unlocked_slots, deleted })
  })

  routes.get('/preview/:id', loggedIn, async (c) => {
    const id = c.req.param('id')
    const voice = stored.find(id)
    if (!voice) throw new Refusal(404, '没有这个音色')
    const sound = await speak(c.get('account'), previewSentence(voice.name), voice.sound)
    // Counted after the speech, so a preview that throws isn't counted.
    stored.countDownload(id, c.get('account'))
    return audioResponse(sound)
  })

  routes.post('/optimize-desc', loggedIn, async (c) => {
    const account = c.get('account')
    const { desc } = await checkedBody(c, Description, { error: '描述不能为空，最多 1000 字' })
    // Costs nothing when no text model is configured, as the local fallback then completes the
    // description.
    const price = models.isConfigured(account, 'text') ? voicePrices.description : 0
    return pay.json(c, { price, category: 'voice_opt', note: '优化音色描述' }, async () => {
      const rewritten = await models.text({
        account,
        purpose: 'voice-description',
        messages: [
          { role: 'system', content: REWRITING },
          { role: 'user', content: desc },
        ],
        fallback: () => completedDescription(desc),
      })
      // A model may write more than it was asked to. The cut keeps the result short enough to be
      // sent back as a `desc`.
      return { status: 'ok', desc: rewritten.slice(0, LONGEST_DESCRIPTION) }
    })
  })

  routes.post('/voice-design', loggedIn, async (c) => {
    const { desc } = await checkedBody(c, Description, { error: '描述不能为空，最多 1000 字' })
    // Nothing is stored for a take: publishing the same description derives the same voice again.
    return audioResponse(await speak(c.get('account'), TAKE_SENTENCE, designedVoice(desc)))
  })

  routes.post('/voice-design/publish', loggedIn, async (c) => {
    const {
      desc,
      attempt = randomUUID(),
      ...voice
    } = await checkedBody(c, Design, { error: '请填写音色名字和描述' })
    checkWords({ ...voice, desc })
    const account = c.get('account')
    // A retry with the same attempt arrives at the same id, while another account's equal attempt
    // doesn't. Without an attempt, the random one makes each request a new voice.
    const id = voiceIdOf(sha256Hex(`${account} ${attempt}`).slice(0, 32))
    return pay.once(c, () => {
      // Whoever got no answer may have corrected the name before asking again
      if (!stored.rename(account, { ...voice, id }))
        stored.add(account, { ...voice, id, type: 'voice_design', sound: designedVoice(desc) }, service.now())
      return { status: 'ok', id }
    })
  })

  routes.post('/upload', loggedIn, async (c) => {
    const { file } = await checkedForm(c, Upload, { error: '请选择音频文件' })
    const { bytes } = file
    if (bytes.length > LARGEST_VOICE_SAMPLE) throw new Refusal(413, '文件超过 10MB 限制')
    // The type is read from the bytes and stored with them; what the form claims isn't used.
    const kind = soundKind(bytes)
    if (!kind) throw new Refusal(400, '这不是可用的音频，请换成 MP3 或 WAV 再试')
    const key = samples.replace(c.get('account'), { purpose: SAMPLE, type: kind.type, bytes }, service.now())
    return c.json({ status: 'ok', object_key: key })
  })

  routes.post('/clone', loggedIn, async (c) => {
    const account = c.get('account')
    assertAdult(service, account, 'cloneVoice')
    const { sample_key, ...voice } = await checkedBody(c, Clone, { error: '请填写音色名字并上传录音' })
    // Comes before the purchase and the removal of the sample, so after a refusal the same upload
    // can be ordered under another name.
    checkWords(voice)
    const id = voiceIdOf(sample_key)
    // Asked for again, perhaps under a corrected name, because the answer was lost: each upload is paid for once
    if (stored.rename(account, { ...voice, id })) return c.json({ status: 'ok', id })
    const sample = samples.read(account, sample_key)
    // An unknown key, another account's recording and a file kept for another purpose all get the
    // same answer.
    if (sample?.purpose !== SAMPLE) throw new Refusal(404, '没有找到这段录音，请重新上传')
    const answer = pay.purchase(c, cloneBill(voice.name), () => {
      // Added without a sound, which the job fills in. It happens inside the purchase, so an
      // account short of credits gets no voice.
      stored.add(account, { ...voice, id, type: 'clone' }, service.now())
      return { status: 'ok', id }
    })
    // A recording of somebody's voice is kept no longer than it is needed
    samples.remove(account, sample_key)
    // The job works on the bytes read above, so it doesn't need the removed file. It isn't
    // awaited: the voice is listed as `generating` until it ends. `run` handles its own failures,
    // and the `catch` is for an error while recording one.
    if (answer.ok) jobs.run(id, sample.bytes).catch(console.error)
    return answer
  })

  routes.post('/unpublish', loggedIn, async (c) => {
    const { id } = await checkedBody(c, Named)
    // An unlisted voice stays in the store, so characters that use it keep their sound.
    if (!stored.unlist(c.get('account'), id)) throw notOwned()
    withdrawn.note(c.get('account'), id)
    return c.json({ status: 'ok' })
  })

  routes.delete('/voices/:id', loggedIn, (c) => {
    const id = c.req.param('id')
    // The account is passed along, so somebody else's voice gets the same 404 as an unknown id.
    // Once removed, the voice is no longer found and requests for it speak as the default.
    if (!stored.remove(c.get('account'), id)) throw notOwned()
    withdrawn.note(c.get('account'), id)
    silenceRoles(service, id)
    return c.json({ status: 'ok' })
  })

  // The shelf is kept on the device, which learns from the ledger how many slots were bought
  routes.post('/unlock-slot', loggedIn, (c) => pay.purchase(c, slotBill, () => ({ status: 'ok' })))

  return routes
}
