/*
 * Plays a simulated life in turns: `open` draws up the starting form, the first move spends its
 * points, and each later move settles the open decision. `play` changes the `Life` through
 * `applyForm` and `decide`, then hands it to `liveOn`, which ages it and either asks for the next
 * chapter or calls `finish`. `life.crossroads` decides which kind of move is due, and the length
 * of `life.decided` picks the next stage, so a decision has to be recorded before `liveOn` runs.
 * The model supplies only words and options; outcomes, health and score are calculated.
 */
import * as v from 'valibot'
import { textGamePrices } from '../../../contract/money/prices.ts'
import { attributeLabels, lifeAttributes } from '../../../contract/play/textGames.ts'
import { idOrLabel, words } from '../../engines/answerSchemas.ts'
import {
  aspects,
  type Crossroads,
  lifeWorlds,
  roleCards,
  stages,
  talents,
} from '../../seeds/textGames/lives.ts'
import {
  type Ending,
  entryOf,
  type Game,
  type GameContext,
  illegalMove,
  listed,
  type Message,
  type Turn,
  userLine,
} from './game.ts'
import {
  applyForm,
  decide,
  difficulties,
  finalAge,
  growOlder,
  type Life,
  MAX_AGE,
  scoreOf,
  WINNING_SCORE,
} from './lifeRules.ts'

const POINT_POOL = 10
const BASE_POINTS = 2
const TALENTS_OFFERED = 6
/**
 * Comes on top of the reward of 8 and only for a win, since `settle` ignores the bonus of a lost
 * game.
 */
const HELL_BONUS = 4
/**
 * The label is also the key of this choice: `play` compares the move's text with it, so `Chapter`
 * must drop a written option of the same name.
 */
const letItBe = { label: '顺其自然', hint: '不冒险，也许会留下一点遗憾' }

/**
 * `who` is meant for the model, to which the user is 对方 and the character is 你. `hero` is the name
 * within the story, where 你 is the user.
 */
const modes = [
  { id: 'me', name: '我的人生', price: textGamePrices.lifeOpening.me, who: '对方', hero: () => '你' },
  {
    id: 'ta',
    name: 'TA 的人生',
    price: textGamePrices.lifeOpening.ta,
    who: '你自己',
    hero: (name: string) => name,
  },
  {
    id: 'together',
    name: '我们一起',
    price: textGamePrices.lifeOpening.together,
    who: '对方和你',
    hero: (name: string) => `你和${name}`,
  },
]
/**
 * Regret is missing because no option can aim at it; only `decide` raises it.
 */
const aspectLabels = { happy: '快乐', achieve: '成就', relation: '关系' }

/**
 * The filter runs before the minimum, so a duplicate doesn't count as a choice: 读书, 顺其自然, 读书, 画画
 * leaves 读书 and 画画, just enough. The cut to three comes last, so that a surplus option can replace
 * a dropped one.
 */
const Chapter = v.object({
  event: words(200),
  text: words(200),
  options: v.pipe(
    v.array(
      v.object({ label: words(24), attribute: idOrLabel(attributeLabels), aspect: idOrLabel(aspectLabels) }),
    ),
    // An option is chosen by its label, and the game adds "顺其自然" itself
    v.filterItems(
      ({ label }, place, all) =>
        label !== letItBe.label && all.findIndex((one) => one.label === label) === place,
    ),
    v.minLength(2, '至少要两个不同的做法'),
    v.transform((options) => options.slice(0, 3)),
  ),
})

const heroOf = (life: Life, { characterName }: GameContext) => entryOf(modes, life.mode).hero(characterName)
const event = (age: number, text: string): Message => ({ type: 'event', role: 'agent', age, text })

function promptOf(life: Life, context: GameContext) {
  const world = entryOf(lifeWorlds, life.world)
  const stats = lifeAttributes.map((key) => `${attributeLabels[key]} ${life.stats[key]}`).join('，')
  return (
    `你在给对方讲一段模拟人生。主角是${entryOf(modes, life.mode).who}，叙述里称作「${heroOf(life, context)}」。世界：${world.name}（${world.desc}）。` +
    `出身：${entryOf(roleCards, life.role).name}。${stats}，生命 ${life.hp}。\n经历：${life.decided.map(({ text }) => text).join('；') || '刚出生'}\n`
  )
}

const nodeOf = (age: number, { text, options }: Crossroads): Message => ({
  type: 'node',
  age,
  text,
  node_options: [
    ...options.map(({ label, attribute, aspect }) => ({
      label,
      hint: `看${attributeLabels[attribute]} · 关乎${aspectLabels[aspect]}`,
    })),
    letItBe,
  ],
})

/**
 * A life that ended at 0 health keeps the age it had reached and can't win, whatever its score. A
 * survivor's age is extended first, because the prompt, the review and the card all quote it.
 */
async function finish(life: Life, context: GameContext): Promise<Ending> {
  const hasSurvived = life.hp > 0
  if (hasSurvived) life.age = finalAge(life)
  const { five, score } = scoreOf(life)
  const won = hasSurvived && score >= WINNING_SCORE
  const cause = hasSurvived ? '寿终正寝' : '积劳成疾'
  const { epitaph } = await context.ask(
    v.object({ epitaph: words(60) }),
    `${promptOf(life, context)}这一生在 ${life.age} 岁结束，${cause}，总分 ${score}。只输出 JSON：{"epitaph":"一句墓志铭"}`,
    () => ({
      epitaph: won ? '想做的事大多做了，想见的人都好好见过。' : '路走得不算顺，但每一步都是自己选的。',
    }),
  )
  // The weight is the value of the attribute that was used, so the decisions backed by the
  // strongest attributes remain, the earlier one first on a tie. The card filters `decided` by
  // them to restore the order in which they were lived.
  const turningPoints = life.decided.toSorted((a, b) => b.weight - a.weight).slice(0, 3)
  return {
    won,
    bonus: life.difficulty === 'hell' ? HELL_BONUS : 0,
    record: { title: '', review: `活到 ${life.age} 岁，${score} 分`, turns: life.age },
    card: {
      title: won ? '圆满的一生' : '有遗憾的一生',
      hook: won
        ? '要是那年选了另一条路呢？'
        : `走到最后、总分到 ${WINNING_SCORE} 就算圆满。挑自己擅长的路试试。`,
      world_name: entryOf(lifeWorlds, life.world).name,
      age: life.age,
      cause,
      five,
      score,
      nodes: life.decided.filter((one) => turningPoints.includes(one)).map(({ text }) => text),
      epitaph,
    },
  }
}

/** Tells what has just happened, and lives on to the next decision or to the end. */
async function liveOn(life: Life, happened: string, context: GameContext): Promise<Turn> {
  // Read before `growOlder` moves `life.age` on: what has just happened belongs to the old age,
  // the next decision to the new one.
  const { age, crossroads } = life
  const scene = crossroads ? `${age} 岁时的处境：${crossroads.text}\n` : ''
  // The number of decisions made is the index of the next stage, so a newborn gets `stages[0]`.
  // After the last stage there is nothing to look up, and the life ends.
  const stage = life.hp > 0 ? stages[life.decided.length] : undefined
  // Ageing can use up the last health, which is why `hp` is checked again below. With a
  // constitution of 4, a stage past 45 costs 12 - 4 = 8.
  if (stage) growOlder(life, stage.age)
  if (!stage || life.hp <= 0) return { messages: [event(age, happened)], ending: await finish(life, context) }

  const { places } = entryOf(lifeWorlds, life.world)
  const fill = (text: string) =>
    text.replace(/\{(hero|school|city)\}/g, (_, key: 'hero' | 'school' | 'city') =>
      key === 'hero' ? heroOf(life, context) : places[key],
    )
  const chapter = await context.ask(
    Chapter,
    `${promptOf(life, context)}${scene}刚发生的事（结果已定）：${happened}\n把它讲成两三句，再写 ${stage.age} 岁时的一个抉择。只输出 JSON：` +
      `{"event":"刚发生的事","text":"抉择的处境","options":[三个 {"label":"做法","attribute":"${lifeAttributes.join('|')}","aspect":"${aspects.join('|')}"}]}` +
      '。做法各 12 字以内；attribute 是决定成败的那一项属性，aspect 是它关乎的那一方面，各选一个。',
    () => ({
      event: happened,
      text: fill(stage.text),
      options: stage.options.map((option) => ({ ...option, label: fill(option.label) })),
    }),
  )
  // Replaces the decision just made. 顺其自然 isn't stored here; `nodeOf` adds it for display only.
  life.crossroads = { text: chapter.text, options: chapter.options }
  return { messages: [event(age, chapter.event), nodeOf(stage.age, life.crossroads)] }
}

export const lifesim: Game<Life> = {
  options: {
    mode: listed(modes),
    difficulty: listed(difficulties),
    world: listed(lifeWorlds),
    role_card: listed(roleCards),
  },
  reward: 8,
  openingPrice: (chosen) => entryOf(modes, chosen.mode).price,

  async open(chosen, { random }) {
    const mode = entryOf(modes, chosen.mode)
    const world = entryOf(lifeWorlds, chosen.world)
    const role = entryOf(roleCards, chosen.role_card)
    // Here the user has no points to hand out: each attribute gets a random 1 to 3 instead, and
    // the pool of 0 makes `applyForm` refuse any positive total.
    const isFixed = mode.id === 'ta'
    const stats = { constitution: 0, intelligence: 0, charisma: 0, wealth: 0, luck: 0 }
    for (const key of lifeAttributes)
      stats[key] = BASE_POINTS + (role.points[key] ?? 0) + (isFixed ? 1 + Math.floor(random() * 3) : 0)
    // Shuffles by giving each talent one random key to sort by. The ids that make the cut go into
    // the state, where `applyForm` checks the user's picks against them.
    const offered = talents
      .map((talent) => ({ talent, order: random() }))
      .sort((a, b) => a.order - b.order)
      .slice(0, TALENTS_OFFERED)
      .map(({ talent: { id, name, grade, attribute, points } }) => ({
        id,
        name,
        grade,
        desc: `${attributeLabels[attribute]} +${points}`,
      }))
    // These values alone don't win: on normal, mode `me` starts at (35 + 100 + 25 + 30) / 4 + 5 =
    // 52.5, rounded to 53 of the 60 needed. A success adds 18 to one aspect, which is 4.5 to the
    // score.
    const state: Life = {
      mode: mode.id,
      difficulty: entryOf(difficulties, chosen.difficulty).id,
      world: world.id,
      role: role.id,
      age: 0,
      hp: 100,
      stats,
      aspects: { happy: 35, achieve: 25, relation: mode.id === 'together' ? 45 : 30, regret: 0 },
      pool: isFixed ? 0 : POINT_POOL,
      offered: offered.map(({ id }) => id),
      decided: [],
    }
    const form: Message = {
      type: 'config',
      title: mode.name,
      desc: world.desc,
      world_name: world.name,
      role_card_name: role.name,
      birth: role.birth,
      alloc_pool: state.pool,
      attr_names: attributeLabels,
      stats,
      talent_candidates: offered,
    }
    return { state, messages: [form] }
  },

  async play(life, move, context) {
    const { crossroads } = life
    const hero = heroOf(life, context)
    // Without an open decision only the form is accepted, and with one only a choice, so the form
    // can't be sent twice.
    if (move.action !== (crossroads ? 'node' : 'finalize')) throw illegalMove()
    if (!crossroads) {
      applyForm(life, move)
      return liveOn(
        life,
        `${hero}出生在${entryOf(lifeWorlds, life.world).places.home}，哭声很响亮。`,
        context,
      )
    }

    const option = crossroads.options.find(({ label }) => label === move.text)
    if (!option && move.text !== letItBe.label) throw illegalMove('这个抉择已经过去了')
    const outcome = decide(life, option, context.random)
    const result = { succeeded: '如愿以偿', failed: '事与愿违，伤了些元气', passed: '日子照旧过了下去' }[
      outcome
    ]
    // Read after `decide`, so a success counts with the point it has just earned. Letting things
    // be weighs 0 and becomes a turning point only when little else is there.
    const weight = option ? life.stats[option.attribute] : 0
    life.decided.push({ text: `${life.age} 岁，${move.text}，${result}`, weight })
    const turn = await liveOn(life, `${hero}决定${move.text}，${result}。`, context)
    return { ...turn, messages: [userLine(move.text), ...turn.messages] }
  },

  view({ age, hp, world, stats, crossroads }) {
    const { name } = entryOf(lifeWorlds, world)
    return {
      state: { age, max_age: MAX_AGE, hp, world_name: name, stats },
      options: [],
      input_hint: '',
      progress: `${name} · ${crossroads ? `${age} 岁` : '还没出生'}`,
    }
  },
}
