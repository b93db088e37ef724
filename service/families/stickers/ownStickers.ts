/*
 * Keeps the stickers that users upload, as files of one purpose with their label and state in the
 * JSON details. `add` checks and stores an upload, then starts the analysis by a vision model
 * without waiting for it. The state moves from pending to ready or failed, and `change` merges
 * each update into the stored details. Removal only sets a flag: the list hides the sticker, but
 * finding, reading and labelling still work for old messages.
 */
import * as v from 'valibot'
import type { OwnSticker } from '../../../contract/chat/stickers.ts'
import { optionalWords, words } from '../../engines/answerSchemas.ts'
import { checkedJson } from '../../engines/checkedJson.ts'
import { engines, ignoreModelFailure } from '../../engines/engines.ts'
import { pictureKind } from '../../guards/pictures.ts'
import type { Service } from '../../service.ts'
import { files, type StoredFile } from '../../store/files.ts'

const PURPOSE = 'sticker'
const ADDRESS = '/api/stickers/file/'
const MOST_STICKERS = 300
const LARGEST_BYTES = 2 * 1024 * 1024
const LOOKING_MS = 60_000
const LONGEST_LABEL = 12

interface Details extends Omit<OwnSticker, 'id'> {
  /** Out of the collection. The messages that show it still need its picture. */
  isRemoved?: boolean
}

const Recognised = v.object({ label: words(LONGEST_LABEL), desc: optionalWords(100) })
const prompt =
  '这是一张聊天表情包。只输出 JSON：{"label":"它表达的意思，不超过六个字","desc":"一句话的画面描述，包括图中的文字"}'

export const isOwnSticker = (address: string) => address.startsWith(ADDRESS)

/** Without a vision model a file name such as "晚安.png" is the best label there is. */
const labelFromName = (name: string) => /\p{Script=Han}+/u.exec(name)?.[0].slice(0, LONGEST_LABEL) ?? ''

/** The stickers that users uploaded, each labelled so that a character understands it. */
export function ownStickers(service: Service) {
  const { store, now } = service
  const stored = store.use(files)
  const models = engines(service)

  const detailsOf = ({ details }: StoredFile) => JSON.parse(details ?? '{}') as Details

  // The removal flag is taken out, so clients never see it. A sticker still pending after more
  // than 120,000 ms, twice the time the model gets, is reported as failed; the stored details stay
  // as they are.
  function stickerOf(file: StoredFile): OwnSticker {
    const { id, createdAt } = file
    const { isRemoved: _, ...known } = detailsOf(file)
    // The service was stopped while it analysed the picture
    const isAbandoned = known.status === 'pending' && now() - createdAt > 2 * LOOKING_MS
    return { ...known, id, status: isAbandoned ? 'failed' : known.status }
  }

  function find(account: number, id: string) {
    const file = stored.find(account, id)
    // An id of a file with another purpose counts as not found. Removed stickers are still found.
    return file?.purpose === PURPOSE ? stickerOf(file) : undefined
  }

  function change(account: number, id: string, details: Partial<Details>) {
    const file = stored.find(account, id)
    // The current details are read again just before merging. A sticker removed during its
    // analysis therefore stays removed, since the result doesn't contain `isRemoved`.
    if (file) stored.setDetails(account, id, { ...detailsOf(file), ...details })
  }

  async function recognise(account: number, id: string, bytes: Uint8Array) {
    const answer = await models
      .look({ account, purpose: 'sticker-label', prompt, pictures: [bytes], timeoutMs: LOOKING_MS })
      .catch(ignoreModelFailure)
    // Without an answer an empty string is checked, which isn't valid JSON. A missing, malformed
    // or unfitting answer thus ends the same way, as failed.
    const read = checkedJson(Recognised, answer ?? '')
    const details: Details =
      'value' in read ? { ...read.value, status: 'ready' } : { label: '', desc: '', status: 'failed' }
    change(account, id, details)
  }

  const list = (account: number) =>
    stored
      .list(account, PURPOSE)
      .filter((file) => !detailsOf(file).isRemoved)
      .map(stickerOf)

  return {
    list,
    find,
    // `find` runs first, so a file of another purpose can't be read through this path.
    read: (account: number, id: string) => find(account, id) && stored.read(account, id),
    remove: (account: number, id: string) => change(account, id, { isRemoved: true }),

    /** Keeps an upload and starts its analysis, or says why not. */
    add(
      account: number,
      name: string,
      bytes: Uint8Array,
    ): { id: string; status: string } | { reason: string } {
      // The type comes from the bytes; the name serves only for the label.
      const type = pictureKind(bytes)?.type
      if (!type) return { reason: '只支持 PNG、JPG、GIF 或 WebP 图片' }
      if (bytes.length > LARGEST_BYTES) return { reason: '表情不能超过 2 MB' }
      // Removed stickers don't count, so removing one makes room at the limit of 300.
      if (list(account).length >= MOST_STICKERS) return { reason: `最多保存 ${MOST_STICKERS} 个表情` }
      // Without a vision model the sticker is ready at once with the label from its name: 晚安.html
      // gives 晚安.
      const status = models.isConfigured(account, 'vision') ? 'pending' : 'ready'
      const details: Details = { label: labelFromName(name), desc: '', status }
      const id = stored.add(account, { purpose: PURPOSE, type, bytes, details }, now())
      // Not awaited, so the caller gets the id while the analysis still runs. The catch is needed
      // because nobody else handles a rejection of this promise.
      if (status === 'pending') recognise(account, id, bytes).catch(console.error)
      return { id, status }
    },

    /** For `Line.stickers`: the stickers of a message, named by id or among its pictures. Undefined when it has none. */
    labelsFor(account: number, stickerId: string | undefined, pictures: string[] = []) {
      const shown = pictures.filter(isOwnSticker).map((address) => address.slice(ADDRESS.length))
      // The set gives a sticker one label even if the message names it both by id and by address.
      // Unknown ids drop out. Label 抱抱 with description 小熊张开手 becomes 抱抱，小熊张开手, and a sticker
      // without either is called 表情.
      const labels = [...new Set([stickerId ?? '', ...shown])]
        .flatMap((id) => find(account, id) ?? [])
        .map(({ label, desc }) => [label, desc].filter(Boolean).join('，') || '表情')
      return labels.length ? labels : undefined
    },
  }
}
