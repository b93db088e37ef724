/*
 * Builds the router for a player's stories: listing them, showing the ready-made scripts and
 * rooms, starting a new story and opening one. A new story begins as a blueprint, either found by
 * id among the scripts or made from the checked form, and addStory turns it into a story inside
 * pay.once. Turns, tools, plaza, collection and world reading are routers of their own, built on
 * the same service and mounted here. Routes match in the order they are registered, so new fixed
 * paths belong above the final one.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { difficulties } from '../../../contract/play/story.ts'
import { plazaLimits } from '../../../contract/play/storyPlaza.ts'
import { type AuthEnv, loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { paidWork } from '../../money/paidWork.ts'
import { presets } from '../../seeds/stories/presets.ts'
import { rooms } from '../../seeds/stories/rooms.ts'
import type { Script } from '../../seeds/stories/script.ts'
import type { Service } from '../../service.ts'
import { stories } from '../../store/stories/stories.ts'
import { namesOf, summaryOf } from './book.ts'
import { storyCollection } from './collection.ts'
import { addStory, blueprintOf, type StoryBlueprint, withOutline } from './newStory.ts'
import { storyPlaza } from './plaza.ts'
import { storyShelf } from './shelf.ts'
import { storyTools } from './tools.ts'
import { storyTurns } from './turns.ts'
import { LONGEST_NAME, tag, World, words } from './worldBody.ts'
import { worldReading } from './worldReading.ts'

/**
 * World and cast may be missing because a preset brings its own; madeWorld refuses a form that
 * lacks them.
 */
const NewStory = v.object({
  preset_id: tag,
  title: tag,
  // A passage from the plaza arrives whole, and may be longer than what the form lets one type
  opening: words(plazaLimits.content),
  difficulty: v.optional(v.picklist(difficulties)),
  world: v.optional(World),
  cast: v.optional(
    v.pipe(
      v.array(
        v.object({ name: words(LONGEST_NAME), avatar: words(16), persona: words(600), secret: words(600) }),
      ),
      v.maxLength(10),
    ),
    [],
  ),
})

function madeWorld({
  title,
  opening,
  difficulty,
  world: given,
  cast,
}: v.InferOutput<typeof NewStory>): StoryBlueprint {
  // The world object is required even when there is an opening, but with an opening its three
  // texts may be empty.
  if (!given || !(given.user_world || given.premise || given.detail || opening))
    throw new Refusal(400, '先把故事写下来')
  const names = namesOf({ cast })
  if (names.length === 0 || names.includes('')) throw new Refusal(400, '角色名字不能空着')
  // Relations, moods and transcript lines go by name, so two people with one name would share
  // them. Three names with one repeat make a set of 2, and 2 < 3 refuses.
  if (new Set(names).size < names.length) throw new Refusal(400, '两个角色不能同名')
  // These two sit on the blueprint itself, so they are taken out of the world.
  const { fall_rule, memento, ...world } = given
  // Title and music seed fall back in opposite order: with title A and place B, the story is
  // called A and its seed is B.
  return {
    world,
    cast,
    opening,
    difficulty,
    fall_rule,
    title: title || world.place || '无名之卷',
    memento: memento ?? undefined,
    // The wizard has named and previewed the music by this seed
    ambient_seed: world.place || title,
    // Only a passage that is to be continued comes with its opening
    ...(opening ? { kind: 'fanfic' } : { cover_line: world.premise }),
  }
}

function scriptOf(scripts: Script[], id: string, missing: string) {
  const script = scripts.find((candidate) => candidate.id === id)
  if (!script) throw new Refusal(404, missing)
  return blueprintOf(script)
}

/**
 * Of the cast only names and their number go out. An outline with layers gets three fixed steps;
 * otherwise there is one line per chapter.
 */
const listed = ({ id, title, tagline, badge, cover, world, cast, outline }: Script) => ({
  id,
  title,
  tagline,
  badge,
  cover,
  people: cast.length,
  cast: namesOf({ cast }),
  ambient_scene: world.ambient_scene,
  story_intro: world.premise,
  story_flow: outline.layers
    ? ['先看两轮，看谁有话没说', '钻进那个人，借 TA 的嘴开口', '揭开三层，把话说破']
    : outline.chapters.map((chapter) => `${chapter.title}：${chapter.goal}`),
})

export function story(service: Service) {
  const stored = service.store.use(stories)
  const shelf = storyShelf(service)
  const pay = paidWork(service)
  const routes = new Hono<AuthEnv>()

  routes.get('/list', loggedIn, (c) =>
    c.json({ items: stored.list(c.get('account')).map(({ book, updatedAt }) => summaryOf(book, updatedAt)) }),
  )
  routes.get('/presets', loggedIn, (c) => c.json({ items: presets.map(listed) }))
  routes.get('/rooms', loggedIn, (c) => c.json({ items: rooms.map(listed) }))

  routes.post('/create', loggedIn, async (c) => {
    const body = await checkedBody(c, NewStory)
    const account = c.get('account')
    // With a preset, only the difficulty is taken from the form. The outline is awaited
    // beforehand, since the callback given to pay.once is synchronous.
    const blueprint = body.preset_id
      ? { ...scriptOf(presets, body.preset_id, '没有这个剧本'), difficulty: body.difficulty }
      : await withOutline(service, account, madeWorld(body))
    return pay.once(c, () => ({ story: addStory(service, account, blueprint) }))
  })

  routes.post('/rooms/:room/start', loggedIn, (c) =>
    pay.once(c, () => ({
      story: addStory(service, c.get('account'), scriptOf(rooms, c.req.param('room'), '没有这间屋子')),
    })),
  )

  routes.route('/collection', storyCollection(service))
  routes.route('/', worldReading(service))
  routes.route('/plaza', storyPlaza(service))
  routes.route('/', storyTurns(service))
  routes.route('/', storyTools(service))

  // Last, since it would also take every fixed path of one segment
  routes.get('/:id', loggedIn, (c) => {
    const book = shelf.read(c)
    // Opening a story is a GET that also writes: it marks the story read for this account.
    stored.markRead(c.get('account'), book.id)
    return c.json({ story: shelf.whole(book) })
  })

  return routes
}
