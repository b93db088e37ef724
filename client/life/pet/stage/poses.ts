/** Each action's line and how long it lasts, in the order in which taps play them. 0 ms: it stays. */
const POSES = {
  happy: ['嘿嘿，今天也要开心呀。', 1900],
  play: ['陪我玩一会儿嘛～', 1900],
  swing: ['荡高高，心情也飞起来啦。', 2800],
  stretch: ['伸个懒腰，骨头都松了。', 1900],
  roll: ['滚一圈，烦恼都甩掉。', 1900],
  peek: ['你在忙什么呀？', 1900],
  run: ['跑起来跑起来！', 2800],
  shoot: ['看我的投篮——', 2400],
  badminton: ['接住这一球！', 2400],
  dance: ['跟着节奏摇一摇。', 2400],
  wave: ['嗨，我在这里。', 1100],
  dash: ['嗖——我过来啦！', 1200],
  near: ['再靠近一点看你。', 1500],
  far: ['我先退后一点点。', 1500],
  eat: ['这个小饼干好好吃。', 1900],
  full: ['吃饱啦，肚子圆滚滚。', 1900],
  sad: ['有一点点不开心……', 1900],
  sleep: ['呼……让我睡一小会儿。', 9000],
  idle: ['我就安静陪着你。', 0],
  blink: ['眨眨眼，我还在哦。', 700],
} as const

export type PoseAction = keyof typeof POSES

/**
 * Object keys keep the order in which they are written, so moving an entry in the table changes
 * what the next tap plays.
 */
export const POSE_TAP_CYCLE = Object.keys(POSES) as PoseAction[]
const byAction = <T>(read: (action: PoseAction) => T) =>
  Object.fromEntries(POSE_TAP_CYCLE.map((action) => [action, read(action)])) as Record<PoseAction, T>

export const POSE_LINES = byAction<string>((action) => POSES[action][0])
export const POSE_DURATIONS = byAction<number>((action) => POSES[action][1])
/**
 * What the pet may pick by itself. Each entry has a duration above 0 and so returns to idle, the
 * only pose from which the pet acts on its own again.
 */
export const POSE_AUTO_ACTIONS: PoseAction[] = [
  'play',
  'swing',
  'stretch',
  'roll',
  'peek',
  'run',
  'shoot',
  'badminton',
  'dance',
  'wave',
  'dash',
  'near',
  'far',
  'blink',
]

export const LONELY_LINES = ['理理我吧…', '我在这儿等你呢。', '今天不和我说说话吗？', '摸摸头也可以呀。']
export const HUNGER_LINES = ['好饿…想吃点东西。', '肚子咕咕叫了…', '有点饿，先喂我一口吧。']

/**
 * Actions that borrow another one's picture: dash shows run.webp.
 */
const ALIASES: Record<string, string> = { dash: 'run', near: 'idle', far: 'idle' }
const FRAMES: Record<string, string[]> = {
  run: ['run', 'run_pass1', 'run2', 'run_pass2'],
  swing: ['swing', 'swing2'],
}

/**
 * Characters other than letters, digits, underscores and hyphens are dropped from the id, and an
 * id with nothing left becomes mo.
 */
export const petPosePath = (petId: string, action: string) =>
  `/pets/${petId.replace(/[^\w-]/g, '') || 'mo'}/${ALIASES[action] ?? action}.webp`

/**
 * Frames are looked up by the action's own name, before the alias applies: run has four pictures,
 * while dash gets the single run.webp.
 */
export const petPoseFrames = (petId: string, action: string) =>
  (FRAMES[action] ?? [action]).map((pose) => petPosePath(petId, pose))

/** Every picture of a pet, once. */
export const petPosePictures = (petId: string) => [
  ...new Set(POSE_TAP_CYCLE.flatMap((action) => petPoseFrames(petId, action))),
]
