/*
 * A text adventure in which the player must cover a distance within a limited number of steps and
 * limited stamina. Each move is first reduced to one of three kinds, then `walk` settles its
 * result by chance, and only afterwards is the model asked to tell it. So the model words the
 * scenes and endings but decides neither progress nor outcome. `play` changes the state in place,
 * and the next scene's labels become the next move's buttons.
 */
import * as v from 'valibot'
import { idOrLabel, words } from '../../engines/answerSchemas.ts'
import { pick } from '../../random.ts'
import { type Scene, worlds } from '../../seeds/textGames/walks.ts'
import {
  characterLine,
  type Ending,
  entryOf,
  type Game,
  type GameContext,
  listed,
  type Message,
  type Move,
  note,
  quoted,
  userLine,
  writtenText,
} from './game.ts'

/**
 * Steady steps alone don't win without finding something: seven cost 7 stamina, while 4 plus 2
 * from the starting item make 6.
 */
const MAX_HP = 4
const MAX_TURNS = 8
const DISTANCE = 7
const ITEM_HP = 2
/**
 * On average a bold step covers 0.55 × 3 + 0.45 × 1 = 2.1 segments for 2 stamina, a little better
 * than two steady ones and in half the steps.
 */
const BOLD_CHANCE = 0.55
const BOLD_GAIN = 3
const FIND_CHANCE = 0.7

/**
 * These ids are also the keys of the labels in a scene, the actions of the buttons and the answers
 * allowed to the model, so a new kind has to be added in all of them.
 */
const kindIds = ['steady', 'bold', 'detour'] as const
type Kind = (typeof kindIds)[number]
const kinds: Record<Kind, { kind_label: string; cost: number }> = {
  steady: { kind_label: '稳走', cost: 1 },
  bold: { kind_label: '冒险', cost: 2 },
  detour: { kind_label: '绕路', cost: 0 },
}

interface State {
  world: string
  scene: Scene
  /**
   * 0 still allows another step; below 0 after `walk` means the game is over.
   */
  hp: number
  walked: number
  items: string[]
  used: string[]
  steps: { n: number; label: string; kind: Kind; kind_label: string; cost: number; hp: number }[]
}

const NewScene = v.object({ text: words(300), steady: words(20), bold: words(20), detour: words(20) })

/**
 * Labels may be the player's own words, so they are quoted here as well.
 */
function promptOf({ world, scene, steps }: State) {
  const { name, goal } = entryOf(worlds, world)
  const route = steps.map(({ label }) => quoted(label)).join(' → ')
  return `你是文字冒险的向导，带对方在「${name}」里${goal}。走过的路：${route || '刚出发'}。眼前：${scene.text}\n`
}

/**
 * A tapped button needs no model, since its id is the kind and the scene has its label. Free text
 * is classified by the model, or by keywords, where bold words win: 跳过去找 is bold although 找
 * suggests a detour. An unknown action is refused by `writtenText`.
 */
async function chosenStep(
  state: State,
  move: Move,
  { ask }: GameContext,
): Promise<{ kind: Kind; label: string }> {
  const tapped = kindIds.find((kind) => kind === move.action)
  if (tapped) return { kind: tapped, label: state.scene[tapped] }
  const label = writtenText(move)
  const { kind } = await ask(
    v.object({ kind: idOrLabel({ steady: '稳妥前进', bold: '冒险抢路', detour: '绕路搜寻' }) }),
    `${promptOf(state)}对方想：${quoted(label)}。这是稳妥前进（steady）、冒险抢路（bold），还是绕路搜寻（detour）？只输出 JSON：{"kind":"${kindIds.join('|')}"}`,
    (): { kind: Kind } => {
      if (/[冲跳爬闯翻跑]/.test(label)) return { kind: 'bold' }
      return { kind: /[绕找搜歇等]|休息/.test(label) ? 'detour' : 'steady' }
    },
  )
  return { kind, label }
}

/** Takes one step and says what came of it. An item pays for a step that the stamina can't. */
function walk(state: State, kind: Kind, random: () => number): string {
  const events = []
  if (kind === 'detour') {
    // Items carried or already used up can't be found again, so detours run dry in time.
    const left = entryOf(worlds, state.world).items.filter(
      (item) => ![...state.items, ...state.used].includes(item),
    )
    const found = left.length > 0 && random() < FIND_CHANCE ? pick(left, random) : undefined
    if (found) state.items.push(found)
    events.push(found ? `找到了${found}` : '绕了一圈，什么也没找到')
  } else if (kind === 'bold' && random() < BOLD_CHANCE) {
    state.walked += BOLD_GAIN
    events.push('赌对了，抢出一大段路')
  } else {
    state.walked += 1
    events.push(kind === 'bold' ? '没那么顺利，只挪了一小段' : '稳稳地走了一段')
  }
  state.hp -= kinds[kind].cost
  // The stamina was at least 0 before the step and a step costs at most 2, so one item, worth 2,
  // is enough to survive: from 0, a bold step leads to -2 and the item back to 0. The oldest item
  // goes first.
  const item = state.hp < 0 ? state.items.shift() : undefined
  if (item) {
    state.used.push(item)
    state.hp += ITEM_HP
    events.push(`靠${item}缓过一口气`)
  }
  return events.join('，')
}

/**
 * The outcome is fixed before the model is asked, which adds just the closing text and a title.
 * The card shows stamina as 0 at the lowest, although a fatal step leaves it negative.
 */
async function finish(
  state: State,
  reason: 'dead' | 'goal' | 'limit',
  { ask }: GameContext,
): Promise<Ending> {
  const world = entryOf(worlds, state.world)
  const won = reason === 'goal'
  const outcome = { goal: '达成了目标', dead: '体力耗尽，倒在半路', limit: '时间用完，没能赶到' }[reason]
  const { text, title } = await ask(
    v.object({ text: words(300), title: words(12) }),
    `${promptOf(state)}结局已定：${outcome}。只输出 JSON：{"text":"两三句结局","title":"结局的名字"}`,
    () => (won ? world.arrival : world.failure),
  )
  const turns = state.steps.length
  return {
    won,
    record: { title, review: outcome, turns },
    card: {
      title: outcome,
      hook: won ? '还有没走过的岔路。' : '绕路不花体力，还可能捡到救命的东西。',
      text,
      end_title: title,
      world_label: world.name,
      goal: world.goal,
      reason,
      turns,
      max_turns: MAX_TURNS,
      steps: state.steps,
      hp: Math.max(0, state.hp),
      hp_max: MAX_HP,
      items_used: state.used,
    },
  }
}

export const adventure: Game<State> = {
  options: { world: listed(worlds) },
  reward: 8,

  async open(chosen) {
    const { id, goal, scenes, items } = entryOf(worlds, chosen.world)
    // Every game starts with the world's first scene and its first item in hand.
    const [scene] = scenes
    return {
      state: { world: id, scene, hp: MAX_HP, walked: 0, items: items.slice(0, 1), used: [], steps: [] },
      messages: [
        note(
          `${MAX_TURNS} 步之内走完 ${DISTANCE} 段路，${goal}。稳走前进 1 段，冒险成功前进 ${BOLD_GAIN} 段，绕路能找东西；体力不够时会用掉一件东西。`,
        ),
        characterLine(scene.text),
      ],
    }
  },

  async play(state, move, context) {
    const { kind, label } = await chosenStep(state, move, context)
    const outcome = walk(state, kind, context.random)
    const n = state.steps.length + 1
    // Recorded before any prompt is built, so the route in the prompt includes this step. The
    // stamina is the one left after it.
    state.steps.push({ n, label, kind, ...kinds[kind], hp: state.hp })
    // A bold step can overshoot: from 6 segments it leads to 9, which still leaves 0 to go.
    const left = Math.max(0, DISTANCE - state.walked)
    const messages: Message[] = [userLine(label), note(`${outcome} · 还差 ${left} 段路`)]
    // The order decides ties. Exhaustion comes before arrival, so reaching the goal with stamina
    // below 0 is a loss, and arrival comes before the limit, so reaching it on the eighth step
    // wins.
    if (state.hp < 0) return { messages, ending: await finish(state, 'dead', context) }
    if (left === 0) return { messages, ending: await finish(state, 'goal', context) }
    if (n >= MAX_TURNS) return { messages, ending: await finish(state, 'limit', context) }

    // The prompt still describes the old scene, as the new one is assigned after the answer.
    // Without a model, step n leads to the world's scene n, and past the end of the list the
    // current scene stays.
    state.scene = await context.ask(
      NewScene,
      `${promptOf(state)}刚才这一步的结果已定：${outcome}。全程 ${DISTANCE} 段，还差 ${left} 段。用你的口吻讲两三句经过和下一个处境，再给三个走法。` +
        '只输出 JSON：{"text":"…","steady":"稳妥的走法","bold":"冒险的走法","detour":"绕路搜寻的走法"}，走法各 12 字以内。',
      () => entryOf(worlds, state.world).scenes[n] ?? state.scene,
    )
    return { messages: [...messages, characterLine(state.scene.text)] }
  },

  // The buttons combine the scene's wording with the fixed cost of each kind. The distance walked
  // and the used items aren't part of the view.
  view: ({ world, scene, hp, items, steps }) => ({
    state: {
      hp,
      hp_max: MAX_HP,
      goal: entryOf(worlds, world).goal,
      turns: steps.length,
      max_turns: MAX_TURNS,
      items,
    },
    options: kindIds.map((kind) => ({ id: kind, label: scene[kind], kind, ...kinds[kind] })),
    input_hint: '或者写下你自己的走法…',
    progress: `第 ${steps.length}/${MAX_TURNS} 步 · 体力 ${hp}`,
  }),
}
