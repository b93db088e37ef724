/*
 * Plays a fixed scene over three backdrops as one async function, where each await holds back what
 * follows, so the order of statements is the order on screen. It reaches the outside through the
 * stage it is handed: it writes texts and flags into scene and awaits taps, pauses, spoken lines
 * and picks. Since the promises of an ended scene stay pending, the script has no checks for an
 * early end and simply stops at its last await.
 */
import lines from './introLines.json'

export const backdrops = ['F_rain_inside.jpg', 'G_rain_column.jpg', 'H_rain_stop.jpg'] as const
export const closingVerse = '我来自东，零雨其濛'

/** The character's lines by the number of their voice clip. */
export const lineTable: Record<number, string> = lines

export interface IntroChoice {
  text: string
  /** The lines that the character answers with. */
  keys: number[]
  score: number
  /** The user says nothing, so no line of theirs is shown. */
  silent?: boolean
}

/** What the script can do. Once the scene has ended, its pending promises never resolve. */
export interface Stage {
  scene: {
    backdrop: (typeof backdrops)[number]
    narration: string
    hasHint: boolean
    isScanning: boolean
    hasEndingCard: boolean
  }
  pause: (ms: number) => Promise<void>
  waitForTap: () => Promise<void>
  sayLine: (key: number) => Promise<void>
  showOwnLine: (text: string) => void
  clearLines: () => void
  offerChoices: (choices: IntroChoice[]) => Promise<IntroChoice>
}

const atTheDoor: IntroChoice[] = [
  { text: '没丢什么，只是躲雨。', keys: [12], score: 1 },
  { text: '大概是今天的好心情。', keys: [13], score: 2 },
  { text: '我也说不上来。', keys: [14], score: 1 },
]
const atTheShelf: IntroChoice[] = [
  { text: '你每一把都记得吗？', keys: [16], score: 2 },
  { text: '那你呢，也在等人吗？', keys: [17], score: 2 },
  { text: '不会有人来取了吧。', keys: [18], score: 0 },
]
/**
 * The three picks share answer 23, so they differ in score and in whether the user's own line is
 * shown.
 */
const afterTheRain: IntroChoice[] = [
  { text: '（把伞握紧了一点）', keys: [23], score: 2, silent: true },
  { text: '那我下次下雨再来还。', keys: [23], score: 2 },
  { text: '这把伞，还借我吗？', keys: [23], score: 1 },
]

export async function runIntroScript(stage: Stage) {
  const { scene, pause, waitForTap, sayLine, clearLines } = stage

  async function narrate(text: string, ms: number) {
    scene.narration = text
    await pause(ms)
    scene.narration = ''
  }

  async function askAndAnswer(choices: IntroChoice[]) {
    const { text, keys, silent } = await stage.offerChoices(choices)
    if (!silent) stage.showOwnLine(text)
    for (const [index, key] of keys.entries()) {
      // The gap falls between answers, not before the first: a single key such as [12] is spoken
      // at once.
      if (index > 0) await pause(400)
      await sayLine(key)
    }
  }

  async function runExchange(lead: number, choices: IntroChoice[]) {
    await sayLine(lead)
    // The lead line is taken away before the choices appear, so the pick and its answer start on
    // an empty screen.
    clearLines()
    await askAndAnswer(choices)
  }

  scene.backdrop = 'F_rain_inside.jpg'
  scene.narration = '雨来得很急。\n你推开了旧车站尽头唯一亮着灯的门。'
  scene.hasHint = true
  await waitForTap()
  scene.hasHint = false
  scene.narration = ''
  await pause(400)
  await runExchange(11, atTheDoor)

  clearLines()
  await narrate('她推来一杯热茶。', 900)
  await runExchange(15, atTheShelf)

  clearLines()
  scene.backdrop = 'G_rain_column.jpg'
  await narrate('车快来了，她送你到柱廊下。', 1500)
  await sayLine(19)
  await narrate('她递来一把深蓝色的伞。', 2000)
  await sayLine(20)
  await pause(450)
  await sayLine(21)

  clearLines()
  scene.backdrop = 'H_rain_stop.jpg'
  await narrate('伞还没撑开，雨声轻了。', 1400)
  await sayLine(22)
  await narrate('檐角落下最后一滴水。\n谁都没有先走。', 1800)

  await askAndAnswer(afterTheRain)
  await pause(700)
  await sayLine(24)
  await pause(450)
  await sayLine(25)
  await pause(500)

  scene.isScanning = true
  await pause(900)
  scene.isScanning = false
  await pause(250)

  scene.hasEndingCard = true
  await waitForTap()
  scene.hasEndingCard = false
  // The caller treats the return as the end of the scene, so this pause keeps the screen still
  // after the card is gone.
  await pause(400)
}
