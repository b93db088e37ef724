/*
 * Builds the messages sent to the model, once for a story's outline and then for each turn. Both
 * share `describe`, which lays out the world and its numbered people. A turn adds the present
 * situation and the answer form to the system message, while the history, the player's move and
 * the settled rulings go into the user message. Values pass through `labelled`, which drops the
 * empty ones, so callers can hand over unset fields without checking them.
 */
import type { NarrationLength, StoryTurn } from '../../../contract/play/story.ts'
import type { ModelMessage } from '../../engines/engines.ts'
import type { StoryBook } from '../../store/stories/storyBook.ts'
import { chapterOf } from './book.ts'
import type { Turn } from './turn.ts'
import { LONGEST_CHECK, nextFact } from './turnRules.ts'

type Setting = Pick<StoryBook, 'title' | 'world' | 'cast' | 'memento'>

const lengths: Record<NarrationLength, string> = {
  short: '60 字左右',
  normal: '150 字左右',
  long: '300 字左右',
}

/** One line for each value that is set. */
const labelled = (values: Record<string, string | undefined>) =>
  Object.entries(values)
    .filter(([, value]) => value)
    .map(([label, value]) => `${label}：${value}`)
    .join('\n')

/**
 * People are numbered from 0 because the outline refers to them by place: `{0}` in its texts and
 * `who` in its layers both index `cast`. Numbering from 1 would shift every reference to the next
 * person.
 */
const describe = ({ title, world, cast, memento }: Setting) =>
  labelled({
    书名: title,
    年代: world.era,
    地点: world.place,
    味道: world.tone,
    天气: world.weather,
    质感: world.textures?.join('、'),
    规矩: world.rule,
    开局: world.premise,
    故事: world.user_world,
    细节: world.detail,
    玩家: [world.player?.name, world.player?.role].filter(Boolean).join('，'),
    旧书里带来的东西:
      memento && `《${memento.name}》（${memento.excerpt}）。这个世界容不下它，就化成一句记忆`,
    人物: cast
      .map(
        ({ name, persona, secret }, place) =>
          `\n${place}. ${name}：${persona}${secret && `（秘密：${secret}）`}`,
      )
      .join(''),
  })

/**
 * Only a story of kind `god` is asked for `layers`, the truths that its turns uncover one by one.
 * An `opening` that already exists is passed along, so that the plan can follow from it.
 */
export function outlinePrompt(blueprint: Setting & { kind?: string; opening?: string }): ModelMessage[] {
  const rules = [
    '你为一部互动短篇写大纲：三到五章，有始有终。只输出一个 JSON：',
    `{"opening":"第二人称的开场旁白","chapters":[{"title":"章名","goal":"玩家这一章要做到的事","locations":["两三个地点"],"facts":["两三条依次看清的事实"],"crisis":"本章要冒的险，写成玩家的一个动作，${LONGEST_CHECK} 字以内","flag":"做成之后定下的事，八字以内","objects":["两件可带走的东西"]}],"endings":{"good":{"title":"","text":""},"neutral":{"title":"","text":""},"bad":{"title":"","text":""}}}`,
    '在 goal、facts、crisis 和结局的 text 里，用 {0}、{1} 这样的编号指代人物，不写名字。',
    blueprint.kind === 'god'
      ? '再加 "layers"：由浅到深的三层真相，每层 {"who":知情人的编号,"hint":"真相"}。'
      : '',
  ]
  return [
    { role: 'system', content: rules.join('\n') },
    { role: 'user', content: `${describe(blueprint)}\n${labelled({ 已有的正文: blueprint.opening })}` },
  ]
}

/**
 * One object per line lets an answer be read piece by piece as it arrives. The outcome comes last,
 * after the passages it sums up.
 */
const answerForm = `每行输出一个 JSON 对象，不要别的文字。先是按顺序的旁白和台词（共二到五条）：
{"type":"narration","text":"旁白"}
{"type":"line","name":"人物名","text":"台词","inner":"没说出口的半句"}
最后一行是结果：
{"type":"outcome","choices":["玩家接下来可做的一件事，${LONGEST_CHECK} 字以内","另一件","再一件"],"scene":"此刻的场景","present":["在场的人"],"mood":{"人物名":"两个字的情绪"},"relations":{"人物名":1或-1},"hp":体力增减,"mind":心神增减,"gained":["得到的物件"],"lost":["失去的物件"],"learnt":是否看清了下一条事实,"goal_done":本章目标是否了结,"summary":"本章了结时的两句总结"}`

/**
 * A room returns early with only the truths already out, so goals, stats and the coming fact stay
 * out of its prompt. In other stories the crisis is marked as happening only if the player acts.
 */
function situation(turn: Turn) {
  const { book, state } = turn
  const { god, chronicle, essentials } = book.play
  if (god)
    return labelled({
      玩法: '玩家不在戏里，只是旁观。用第三人称写屋里的人',
      已经露出的真相: god.notes.map(({ hint }) => hint).join('；'),
    })
  return labelled({
    玩法: '用第二人称写，不替玩家说话或做决定，不判玩家死亡',
    前情: chronicle.map(({ text }) => text).join(' '),
    本章: `${state.chapter_title}，目标是${state.goal}`,
    '本章要冒的险（玩家自己去做才发生）': chapterOf(book, state.chapter)?.crisis,
    已知: essentials,
    下一条事实: nextFact(turn)?.text,
    场景: state.scene,
    状态: `体力 ${state.stats.hp}，心神 ${state.stats.mind}，洞察 ${state.insight}/5`,
    '关系（-2 到 3）': JSON.stringify(state.relations),
    随身: state.items.join('、'),
    玩家此刻扮演: state.attach,
  })
}

/**
 * Entries with the role `sys` are left out, and a passage without a name counts as narration.
 */
const asText = (entries: StoryTurn[]) =>
  entries
    .filter(({ role }) => role !== 'sys')
    .map(({ role, name, text }) => `${role === 'user' ? '玩家' : name || '旁白'}：${text}`)
    .join('\n')

export function turnPrompt(turn: Turn, history: StoryTurn[]): ModelMessage[] {
  const { book, request, rulings, replaced } = turn
  const action = request.director
    ? '戏外安排（人物察觉不到，让它自然发生）'
    : request.pitch_pick
      ? '玩家选的本章走法'
      : '玩家'
  // 此前 appears even with no history, as its value starts with a line break and so is never empty.
  // In a room the player's message is blanked here, because `beginRoomTurn` has already put the
  // spoken words into `rulings`.
  const now = labelled({
    此前: `\n${asText(history)}`,
    [action]: book.play.god ? '' : request.message,
    要重写的上一稿: asText(replaced),
    '只改这一点，其余尽量保持': request.guide,
    已定的事: rulings.join(' '),
  })
  return [
    {
      role: 'system',
      content: [
        `你在写一部互动小说的下一轮。旁白共${lengths[book.narration_len]}。`,
        describe(book),
        situation(turn),
        answerForm,
      ].join('\n\n'),
    },
    { role: 'user', content: now },
  ]
}
