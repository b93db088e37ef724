// Reads a story text into title, hook line, introduction, route, cast and tags.
import * as v from 'valibot'
import { oneOf } from '../../../contract/fields.ts'
import { type AmbientSceneKey, ambientSceneKeys, type StoryKind } from '../../../contract/play/story.ts'
import { plazaLimits, type StoryDigest } from '../../../contract/play/storyPlaza.ts'
import { engines } from '../../engines/engines.ts'
import { ignoreModelFailure } from '../../engines/failure.ts'
import type { Service } from '../../service.ts'

/**
 * Null and missing both become an empty text, so a gap in the model's answer doesn't fail the
 * whole digest. A value of another type still does.
 */
const text = v.nullish(v.pipe(v.string(), v.trim()), '')
const list = v.nullish(v.array(text), [])
const Digest = v.object({
  title: text,
  tagline: text,
  intro: text,
  flow: list,
  cast: list,
  tags: list,
  ambient_scene: text,
})

const forms: Record<StoryKind, string> = {
  original: '一篇原创故事',
  fanfic: '一段等人续写的原文',
  god: '一间屋子里的故事，在场的人各有心事，介绍里不要说破真相',
  ensemble: '一部群像剧',
}

/**
 * The order matters to `sceneOf`, which takes the first match: a ghost story in the rain is
 * horror, not calm. `plainDigest` collects the tags of all matches instead.
 */
const moods: [RegExp, string, AmbientSceneKey][] = [
  [/鬼|怪谈|诡|尸/, '怪谈', 'horror'],
  [/失踪|秘密|真相|凶手|线索/, '悬疑', 'suspense'],
  [/江湖|剑|镖|侠/, '江湖', 'epic'],
  [/医院|病房|护士/, '医院', 'hospital'],
  [/飞船|星球|沙漠|大海/, '远方', 'vast'],
  [/告别|离开|去世|再也/, '离别', 'sad'],
  [/巷|邻居|小镇|铺/, '市井', 'town'],
  [/雨/, '雨天', 'calm'],
]

export const sceneOf = (story: string) => moods.find(([pattern]) => pattern.test(story))?.[2]

/** A name is what opens a clause and then speaks: "阿婆说", "小满：". */
const speaker = /(?<=^|[\s，。！？”])(\p{Script=Han}{2,3}?)(?:低声|轻声|笑着)?(?:说|问|喊|：)/gu
/**
 * Drops clause openings that fit the pattern but aren't names, such as "她又" from "她又说". A real
 * name with one of these characters is lost as well.
 */
const notAName = /[我你他她它这那的了没不谁有是又再]/

/**
 * The set keeps one of each name, in the order in which they first speak.
 */
export const speakersIn = (story: string) =>
  [...new Set(Array.from(story.matchAll(speaker), ([, name = '']) => name))].filter(
    (name) => !notAName.test(name),
  )

/** Without a model: the story's own sentences. */
function plainDigest(title: string, story: string): StoryDigest {
  const sentences = (story.match(/[^。！？!?\n]+[。！？!?]?”?/g) ?? [])
    .map((line) => line.trim())
    .filter(Boolean)
  const [first = ''] = sentences
  // Spreads at most four sentences over the story: 10 sentences give a step of 3 and places 0, 3,
  // 6 and 9. With no sentences the step is 0, but then the filter has nothing to divide.
  const step = Math.ceil(sentences.length / 4)
  return {
    title: title || (first.split(/[，,。！？!?：]/)[0] ?? '').slice(0, 12),
    tagline: first,
    intro: sentences.slice(0, 3).join(''),
    flow: sentences.filter((_sentence, place) => place % step === 0),
    cast: speakersIn(story),
    tags: moods.filter(([pattern]) => pattern.test(story)).map(([, tag]) => tag),
    ambient_scene: sceneOf(story) ?? '',
  }
}

/**
 * `slice` counts UTF-16 units and can split a character such as an emoji; the leftover first half
 * is removed.
 */
const cut = (words: string, most: number) => words.slice(0, most).replace(/[\ud800-\udbff]$/, '')
/**
 * Blanks are dropped and duplicates merged before the limit applies, so neither uses up a place.
 * Merging comes after the cut: entries that differ only past 40 units become one.
 */
const few = (entries: string[], most: number) =>
  [...new Set(entries.filter(Boolean).map((entry) => cut(entry, 40)))].slice(0, most)

/** The answer always fits the form, however much the model wrote. */
export async function digestStory(
  service: Service,
  account: number,
  story: { kind: StoryKind; title: string; text: string },
) {
  const rules = [
    `用户给你${forms[story.kind]}。读完后只输出一个 JSON，不编造原文没有的人物：`,
    '{"title":"十二字以内的书名","tagline":"一句让人想翻开的话","intro":"一百字左右的介绍","flow":["三到六条故事走向，每条二十字以内"],"cast":["人名"],"tags":["两到四个短标签"],"ambient_scene":""}',
    `ambient_scene 是配乐的氛围，从这些里选一个：${ambientSceneKeys.join('、')}。`,
  ]
  const reading = engines(service).json(Digest, {
    account,
    purpose: 'story-digest',
    messages: [
      { role: 'system', content: rules.join('\n') },
      { role: 'user', content: story.title ? `《${story.title}》\n${story.text}` : story.text },
    ],
  })
  // The reading is free, and `ai` tells the user when no model was reached
  const byModel = await reading.catch(ignoreModelFailure)
  // The plain digest replaces a missing reading as a whole. Fields that the model left empty stay
  // empty, and `ai` is still true.
  const read = byModel ?? plainDigest(story.title, story.text)
  const parsed: StoryDigest = {
    title: cut(read.title, plazaLimits.title),
    tagline: cut(read.tagline, plazaLimits.tagline),
    intro: cut(read.intro, plazaLimits.intro),
    flow: few(read.flow, plazaLimits.flow),
    cast: few(read.cast, plazaLimits.cast),
    tags: few(read.tags, plazaLimits.tags),
    ambient_scene: oneOf(read.ambient_scene, ambientSceneKeys) ?? '',
  }
  return { parsed, ai: byModel !== undefined }
}
