// Sorts a story's world into a scene of ambient music, and picks its track.
import { oneOf } from '../../../contract/fields.ts'
import { type AmbientSceneKey, ambientSceneKeys, type StoryWorld } from '../../../contract/play/story.ts'
import { stockMusicBase } from '../../shell/config.ts'

export interface AmbientTrack {
  id: string
  name: string
  url: string
}

interface AmbientScene {
  key: AmbientSceneKey
  label: string
  /** A pick indexes into them, so their order must stay. */
  ids: string[]
}

/**
 * `ids` keeps the catalogue's order, and `track` is null only if the scene offers no track.
 */
export interface AmbientPick {
  scene: AmbientSceneKey
  label: string
  track: AmbientTrack | null
  ids: string[]
}

/**
 * A track's id comes from its place in the list, so a name inserted in the middle shifts the ids
 * and addresses of those after it. Names are split at a comma and a space, so none may contain
 * that pair.
 */
const catalogue: Record<AmbientSceneKey, [label: string, tracks: string]> = {
  horror: ['恐怖', 'Paper Eyes, Cold Stair, Third Knock, Hollow Wall, Ash Bowl'],
  suspense: ['悬疑', 'Missing Page, Wet Footprints, Locked Drawer, Late Call, Second Key'],
  calm: ['温柔', 'Warm Cup, Slow Window, Folded Quilt, Small Lamp, After Rain'],
  happy: ['开朗', 'Kite String, Open Shutters, Bicycle Bell, First Peach, Sunny Step'],
  sad: ['悲伤', 'Empty Chair, Last Platform, Unsent, Grey Scarf, Low Tide'],
  epic: ['热血', 'Frozen Banner, Mountain Pass, Drawn Blade, Long Ride, Signal Fire'],
  era: ['年代', 'Glass Negative, Tram Lines, Velvet Seat, Old Ledger, Silk Fan'],
  town: ['市井', 'Copper Pot, Morning Stalls, Banyan Shade, Back Lane, Shared Table'],
  vast: ['渡口与远境', 'River Fog, Far Beacon, Slack Rope, Other Shore, Night Water'],
  hospital: ['医院', 'Slow Drip, Green Corridor, Night Round, Waiting Room, White Curtain'],
  default: ['通用', 'Blank Leaf, Margin Notes, Bookmark, Ink Drying, Next Line'],
}

/**
 * Filled while the scenes below are built, as this module loads.
 */
export const ambientTracks = new Map<string, AmbientTrack>()

const ambientScenes = ambientSceneKeys.map((key, place): AmbientScene => {
  const [label, names] = catalogue[key]
  const ids = names.split(', ').map((name, number) => {
    // The third track of the first scene gets 1 * 100 + 2 + 1 = 103. The order of
    // `ambientSceneKeys` thus fixes the ids too, and a hundredth track would run into the next
    // scene's range.
    const id = String((place + 1) * 100 + number + 1)
    ambientTracks.set(id, { id, name, url: `${stockMusicBase}/music/${id}/${id}.mp3` })
    return id
  })
  return { key, label, ids }
})

/**
 * The order of rows is a ranking: the first pattern that matches decides.
 */
type Rows = [AmbientSceneKey, RegExp][]

const toneScenes: Rows = [
  ['horror', /恐怖|惊悚|灵异|阴森|诡异/],
  ['suspense', /悬疑|推理|查案|谜案|刑侦/],
  ['calm', /温柔|治愈|温暖|安静|舒缓|陪伴/],
  ['happy', /轻松|开朗|欢快|热闹|喜剧|轻快/],
  ['sad', /虐心|悲伤|苍凉|离别|孤独|遗憾/],
  ['epic', /热血|燃|激昂|江湖|武侠|武林/],
  ['era', /年代|民国|旧上海|复古/],
  ['town', /市井|日常|烟火|老街/],
  ['vast', /渡口|海边|江边|河边|潮/],
  ['hospital', /医院|门诊|急诊|病房|手术/],
]

/**
 * The key type admits undefined so that a world without a preset can be looked up directly; it
 * finds nothing.
 */
const presetScenes = new Map<string | undefined, AmbientSceneKey>([
  ['paper_shop', 'horror'],
  ['photo_studio', 'suspense'],
  ['sugar_shop', 'town'],
  ['escort', 'epic'],
  ['lighthouse', 'vast'],
])

/**
 * These are tried on all the world's texts joined together, so a single character such as 鬼 or 港
 * is enough. 宇宙 and 太空 stand under both epic and vast, and epic takes them by coming first.
 */
const textScenes: Rows = [
  ['horror', /恐怖|厉鬼|凶宅|鬼|尸|纸人|纸扎|冥|棺|灵异|巫|咒|阴森|毛骨|悚|惊悚/],
  ['suspense', /悬疑|失踪|命案|凶案|调查|秘密|谎言|警|侦探|凶手|密室|谜|真相|夜班/],
  ['epic', /武侠|江湖|镖|刀|剑|门派|客栈|侠|武林|热血|燃|星际|飞船|宇宙|星舰|跃迁|赛博|太空/],
  ['sad', /悲伤|离别|告别|孤独|葬礼|虐心|遗憾|失去|苍凉/],
  ['calm', /治愈|温暖|安宁|平静|温柔|浪漫|回家|家里|家庭/],
  ['happy', /欢快|热闹|庆典|节日|喜事|轻松|轻快|喜剧/],
  ['era', /民国|戏院|戏班|照相馆|旧上海|年代|老宅|当铺/],
  ['town', /市井|巷|老街|糖水|饭馆|烟火|集市|日常|现实/],
  ['vast', /渡口|码头|渡船|江边|河边|海边|海岛|灯塔|港|潮|宇宙|太空/],
  ['hospital', /医院|门诊|急诊|输液|病房|手术|卫生院/],
]

/**
 * The patterns carry no global flag, so `test` keeps no position between calls. An empty text
 * matches no row.
 */
const firstMatch = (rows: Rows, text = '') => rows.find(([, words]) => words.test(text))?.[0]

/**
 * The same value gives the same hash on every device, and nothing gives 0. 'ab' gives 97 * 31 + 98
 * = 3105, which picks index 0 of five tracks. Taking the remainder at each step keeps the numbers
 * small enough to be exact.
 */
export function ambientHash(value?: string | number | null) {
  const text = String(value ?? '')
  let hash = 0
  for (let at = 0; at < text.length; at++) hash = (hash * 31 + text.charCodeAt(at)) % 1_000_000_007
  return hash
}

export const trackIdsOf = (scene: AmbientSceneKey) =>
  ambientScenes.find(({ key }) => key === scene)?.ids ?? []

export function pickAmbientScene(
  world: StoryWorld = {},
  { seed, title }: { seed?: string; title?: string } = {},
): AmbientPick {
  const { era, place, tone, premise, weather, detail, rule, carry, textures } = world
  const text = [era, place, tone, premise, weather, detail, rule, carry, textures?.join(' '), title]
    .filter(Boolean)
    .join(' ')
  // From the most explicit to the vaguest: a named scene, the tone, the preset, then words found
  // anywhere in the texts.
  const scene =
    oneOf(world.ambient_scene?.trim(), ambientSceneKeys) ??
    firstMatch(toneScenes, tone) ??
    presetScenes.get(world.preset_id) ??
    firstMatch(textScenes, text) ??
    'default'
  const ids = trackIdsOf(scene)
  // An empty seed falls back to the place, and without either the hash 0 picks the first track. A
  // scene without tracks gives an index of NaN, which ends as null.
  const track = ambientTracks.get(ids[ambientHash(seed || place) % ids.length] ?? '') ?? null
  const [label] = catalogue[scene]
  return { scene, ids, track, label: track ? `${label} · ${track.name}` : label }
}
