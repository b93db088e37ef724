// The shelves of the story plaza: what one account uploads, every account can read and take.
import { type Context, Hono } from 'hono'
import * as v from 'valibot'
import { oneOf } from '../../../contract/fields.ts'
import { ambientSceneKeys } from '../../../contract/play/story.ts'
import {
  LEAST_TEXT,
  type PlazaStoryItem,
  plazaLimits,
  storyKinds,
  tooShortToParse,
  uploadProblem,
} from '../../../contract/play/storyPlaza.ts'
import { type AuthEnv, loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { pictureKind } from '../../guards/pictures.ts'
import { redrawnPicture } from '../../guards/redrawnPicture.ts'
import { Refusal } from '../../guards/refusal.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { files } from '../../store/files.ts'
import { type StoryUpload, storyUploads } from '../../store/stories/storyUploads.ts'
import { sendPicture } from '../image/sendPicture.ts'
import { reviewByWords } from '../plaza/review.ts'
import { digestStory, sceneOf, speakersIn } from './digest.ts'
import { addStory, type StoryBlueprint, withOutline } from './newStory.ts'
import { words } from './worldBody.ts'

/** The outline is planned from the whole text; this much of it goes into the prompt of every turn. */
const KEPT_TEXT = 4000

/**
 * A list of at most `most` strings, each trimmed before it is measured. A blank entry is refused
 * with the whole body instead of being dropped; a missing list becomes an empty one.
 */
const lines = (most: number, length: number) =>
  v.optional(
    v.pipe(v.array(v.pipe(v.string(), v.trim(), v.nonEmpty(), v.maxLength(length))), v.maxLength(most)),
    [],
  )
const kind = v.picklist(storyKinds)

const Parse = v.object({ kind, title: words(plazaLimits.title), text: words(plazaLimits.content) })
const Upload = v.object({
  kind,
  title: words(plazaLimits.title),
  tagline: words(plazaLimits.tagline),
  intro: words(plazaLimits.intro),
  content: words(plazaLimits.content),
  flow: lines(plazaLimits.flow, 200),
  cast: lines(plazaLimits.cast, 60),
  tags: lines(plazaLimits.tags, 60),
  cover_data: words(4_000_000),
  ambient_scene: words(100),
  ambient_seed: words(100),
})

/** Encoded anew, so that other users get the picture and nothing else that the file held. */
async function coverFrom(address: string) {
  // An address without this header leaves no bytes, and so ends in the same refusal as an
  // unreadable picture. The type that the header names is not used: `pictureKind` looks at the
  // bytes.
  const head = /^data:image\/\w+;base64,/.exec(address)?.[0]
  const bytes = Buffer.from(head ? address.slice(head.length) : '', 'base64')
  // `rotate()` without an angle applies the camera's orientation mark, which encoding anew would
  // otherwise lose, leaving the cover on its side. `resize` fills the frame and crops the rest: a
  // 30×30 picture is scaled to 960×960, then trimmed to 720 wide.
  const drawn =
    pictureKind(bytes) &&
    (await redrawnPicture(bytes, (original) => original.rotate().resize(720, 960).jpeg({ quality: 86 })))
  if (!drawn) throw new Refusal(400, '这张图没读出来，换一张试试')
  return drawn.data
}

/**
 * What a reader may see of an upload. `author` and `coverFile` are taken out by name and the rest
 * is passed on, so a new private field of `StoryUpload` must be taken out here too. An upload with
 * no author is nobody's own, as null equals no account.
 */
function itemOf(
  { author, coverFile, bundledCover = '', createdAt, ...fields }: StoryUpload,
  reader: number,
): PlazaStoryItem {
  return {
    ...fields,
    is_own: author === reader,
    cover_url: coverFile ? `/api/story/plaza/cover/${fields.id}` : bundledCover,
    audio_url: '',
    audio_name: '',
    created_at: Math.floor(createdAt / 1000),
  }
}

function blueprintFrom(upload: StoryUpload, content: string, reader: number): StoryBlueprint {
  const { id, kind, title, tagline, intro, flow, tags, cover_url, ambient_scene, ambient_seed } = itemOf(
    upload,
    reader,
  )
  // Names given by the uploader win over those found in the text. Repeats are merged, so 阿婆 listed
  // twice is one person, and a text without speakers still gets one stranger to play with.
  const named = upload.cast.length > 0 ? upload.cast : speakersIn(content).slice(0, plazaLimits.cast)
  const names = named.length > 0 ? [...new Set(named)] : ['陌生人']
  return {
    kind,
    title,
    cover_url,
    ambient_scene,
    ambient_seed: ambient_seed || id,
    cover_line: tagline,
    opening: kind === 'fanfic' ? content : undefined,
    world: { premise: intro || tagline, user_world: content, detail: flow.join('；'), textures: tags },
    cast: names.map((name) => ({ name, avatar: '', persona: '', secret: '' })),
  }
}

/**
 * Each route passes `loggedIn` first, which is what lets the handlers rely on `account`. Routes
 * with an `:id` look the book up through `asked`, whose refusal ends the request before anything
 * else happens.
 */
export function storyPlaza(service: Service) {
  const uploads = service.store.use(storyUploads)
  const stored = service.store.use(files)
  const pay = paidWork(service)
  const routes = new Hono<AuthEnv>()

  function asked(c: Context) {
    const upload = uploads.find(c.req.param('id') ?? '')
    if (!upload) throw new Refusal(404, '这本书已经不在架上了')
    return upload
  }

  routes.get('/items', loggedIn, (c) =>
    c.json({ items: uploads.list().map((upload) => itemOf(upload, c.get('account'))) }),
  )
  routes.get('/item/:id', loggedIn, (c) => c.json({ item: itemOf(asked(c), c.get('account')) }))

  routes.get('/cover/:id', loggedIn, (c) => {
    const { author, coverFile = '' } = asked(c)
    // The file is read from the author's account, not the reader's, which is how other accounts
    // come to see it. A book without an author has no stored file here; its entry points to
    // `bundledCover`.
    const bytes = author === null ? undefined : stored.read(author, coverFile)?.bytes
    // The author can replace their files by importing an edited export, so the bytes are checked again
    const type = bytes && pictureKind(bytes)?.type
    return sendPicture(c, bytes && type ? { bytes, type } : undefined, coverFile)
  })

  routes.post('/parse', loggedIn, async (c) => {
    const story = await checkedBody(c, Parse)
    // Checked before `digestStory`, so a text that is too short never gets as far as a model.
    if (story.text.length < LEAST_TEXT) throw new Refusal(400, tooShortToParse)
    return c.json(await digestStory(service, c.get('account'), story))
  })

  routes.post('/upload', loggedIn, async (c) => {
    const { content, cover_data, ...details } = await checkedBody(c, Upload, {
      large: true,
      error: '有一栏写得太长或格式不对，改一改再存',
    })
    const problem = uploadProblem(details.kind, details.title, content)
    if (problem) throw new Refusal(400, problem)
    // Every text field goes into the word check, and `flat` opens up the lists, so a single tag
    // can have the book refused. The cover was split off above and is judged as a picture.
    const review = reviewByWords([content, ...Object.values(details).flat()].join('\n'))
    if (review.status !== 'approved') throw new Refusal(400, `这本书${review.reason}，改一改再存`)
    const bytes = cover_data ? await coverFrom(cover_data) : undefined
    // Fixed here, so that the preview and the story don't each guess a different track
    details.ambient_scene =
      oneOf(details.ambient_scene.trim(), ambientSceneKeys) ??
      sceneOf([details.title, details.tagline, details.intro, content].join(' ')) ??
      'default'
    const account = c.get('account')
    // All waiting is done by now. The callback has no await, so the cover and the book that refers
    // to it are added in one go, and a repeated request under the same key adds neither again.
    return pay.once(c, () => {
      const now = service.now()
      const coverFile =
        bytes && stored.add(account, { purpose: 'story-cover', type: 'image/jpeg', bytes }, now)
      const upload = uploads.add(account, { ...details, coverFile }, content, now)
      return { item: { ...itemOf(upload, account), content } }
    })
  })

  routes.post('/:id/take', loggedIn, async (c) => {
    const upload = asked(c)
    const account = c.get('account')
    const planned = await withOutline(service, account, blueprintFrom(upload, upload.content, account))
    // Cut only after `withOutline` has seen the whole text. Of 10,000 characters the outline is
    // planned from all, while later turns carry the first 4,000; cutting earlier would hide the
    // end of the book from the plan.
    const world = { ...planned.world, user_world: upload.content.slice(0, KEPT_TEXT) }
    return pay.once(c, () => ({ story: addStory(service, account, { ...planned, world }) }))
  })

  return routes
}
