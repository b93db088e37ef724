/** What the account's own badges count. */
export type Counter =
  | 'streak'
  | 'repairs'
  | 'chatDays'
  | 'turns'
  | 'mostTurnsInADay'
  | 'groupTurns'
  | 'gifts'
  | 'pictures'
  | 'voice'
  | 'games'
  | 'checkinCredits'
  | 'invitations'

/**
 * One badge as the wall reads it: it is earned as soon as its counter stands at the goal or above.
 */
interface AccountBadge {
  counter: Counter
  goal: number
  category: string
  name: string
  description: string
  level: string
  hidden?: boolean
}

type Row = [counter: Counter, goal: number, level: string, name: string, description: string]

/**
 * Grouped by category. Counter and goal together make up the badge's id on the wall, as in
 * "streak-7", so a pair may occur only once, and changing a goal also changes the id.
 */
const rowsOf: Record<string, Row[]> = {
  time: [
    ['streak', 1, '铜', '报到', '第一次签到'],
    ['streak', 7, '银', '七日之约', '连续签到 7 天'],
    ['streak', 30, '金', '风雨无阻', '连续签到 30 天'],
    ['chatDays', 10, '银', '常来坐坐', '有 10 天和角色说过话'],
  ],
  affinity: [
    ['gifts', 1, '铜', '一点心意', '第一次送出礼物、外卖或星币'],
    ['gifts', 20, '金', '总是想着你', '送出 20 份心意'],
  ],
  events: [
    ['pictures', 1, '铜', '留影', '生成或收到第一张图片'],
    ['games', 10, '银', '再来一局', '玩 10 局文字游戏'],
  ],
  wealth: [['checkinCredits', 500, '银', '积少成多', '靠签到攒下 500 积分']],
  interact: [
    ['turns', 1, '铜', '你好呀', '第一次和角色聊天'],
    ['turns', 100, '银', '聊得来', '聊满 100 轮'],
    ['turns', 1000, '金', '说不完的话', '聊满 1000 轮'],
    ['groupTurns', 10, '铜', '热闹', '在群聊里聊满 10 轮'],
    ['voice', 1, '铜', '听见你', '第一次用语音说话'],
    ['invitations', 1, '银', '呼朋引伴', '邀请一位好友注册'],
  ],
  easter_egg: [
    ['repairs', 1, '铜', '亡羊补牢', '补上了漏掉的那一天'],
    ['mostTurnsInADay', 100, '金', '话匣子', '一天之内聊了 100 轮'],
  ],
}

/**
 * Turns each row into an object that bears its category: the second row under time becomes counter
 * streak, goal 7, category time, hidden false. Only the rows under easter_egg are hidden.
 */
export const accountBadges: AccountBadge[] = Object.entries(rowsOf).flatMap(([category, rows]) =>
  rows.map(([counter, goal, level, name, description]) => ({
    counter,
    goal,
    category,
    name,
    description,
    level,
    hidden: category === 'easter_egg',
  })),
)
