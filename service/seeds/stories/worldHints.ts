// What stands in for a model's reading of a new world: tags by keyword, and people who fit any story.
import type { ProposedMember } from '../../../contract/play/story.ts'

/**
 * The expressions have no `g` flag, so they keep no position between tests and can be shared.
 * Entries may overlap, which makes their order matter to a reader that stops at the first match:
 * 飞船公司 fits both 未来 and 当代.
 */
export type Hints = [tag: string, keywords: RegExp][]

/**
 * A match is the leftmost one in the text, not the first in this list: 小镇的灯塔 yields 小镇.
 */
export const placeWords =
  /灯塔|渡口|码头|客栈|书院|书店|图书馆|咖啡馆|茶馆|酒馆|饭馆|旅馆|便利店|照相馆|博物馆|医院|学校|教室|公司|车站|列车|飞船|空间站|皇宫|城堡|老宅|公寓|寺庙|戏院|森林|沙漠|雪山|海岛|小岛|山村|小镇|老街/

export const eraHints: Hints = [
  ['未来', /未来|星际|飞船|空间站|赛博|机器人/],
  ['民国', /民国|旧上海|租界/],
  ['古代', /古代|江湖|朝廷|皇|客栈|书院|修仙/],
  ['上世纪末', /[七八九]十年代|录像厅|供销社/],
  ['当代', /手机|地铁|公司|学校|便利店|咖啡|公寓|医院/],
]

export const toneHints: Hints = [
  ['惊悚', /恐怖|惊悚|鬼|灵异|诡异/],
  ['悬疑', /悬疑|失踪|秘密|真相|案|谜/],
  ['热血', /热血|江湖|复仇|冒险|比赛/],
  ['苍凉', /离别|告别|去世|遗憾|孤独/],
  ['轻松', /轻松|搞笑|热闹|喜剧/],
  ['温柔', /温柔|治愈|温暖|喜欢|回家|重逢/],
]

/**
 * 暴雨 also contains 雨, so the storm stands before plain rain.
 */
export const weatherHints: Hints = [
  ['风暴将至', /台风|风暴|暴雨/],
  ['落雪', /雪/],
  ['有雨', /雨/],
  ['起雾', /雾/],
  ['晴', /晴|阳光|盛夏/],
]

export const textureHints: Hints = [
  ['潮湿', /雨|雾|海|河/],
  ['旧纸', /信|书|日记|照片/],
  ['灯火', /夜|灯/],
  ['金属', /飞船|列车|机器|刀|剑/],
  ['烟火气', /饭|茶|酒|街|镇/],
]

export const oddRules = [
  '同一个问题，不能问第二遍',
  '天黑以后，谁也不叫别人的全名',
  '借来的东西，天亮之前必须还',
]

export const stockNames = ['温叙', '何小舟', '祁雨', '孟长安', '罗青禾', '杜一苇', '夏知', '卫岚', '阿栗']

/**
 * Names are kept apart in `stockNames`, so that any of them can be joined to any of these people.
 */
export const stockPeople: Omit<ProposedMember, 'name'>[] = [
  {
    avatar: '🔑',
    role: '在这里待得最久的人',
    relation: '第一个同你说话的人',
    want: '让一切维持原样',
    secret: '事情发生的那一天，其实在场',
  },
  {
    avatar: '🧭',
    role: '比你早到一步的外来人',
    relation: '和你在找同一个答案',
    want: '带着答案离开',
    secret: '用的不是自己的真名',
  },
  {
    avatar: '🪁',
    role: '替大家跑腿的年轻人',
    relation: '总在不远处看着你',
    want: '有人肯相信自己一次',
    secret: '藏着一件本该交出去的东西',
  },
]
