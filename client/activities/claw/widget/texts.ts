/**
 * Holds the widget's wording in English and Chinese. The English object defines the type that the
 * Chinese one must satisfy, so a key added here has to be translated before the code type-checks.
 * `showHelp` pairs the names from `stepNames` with `infoSteps` by position, so both must keep the
 * order move, grab, drop.
 */
const en = {
  title: "Verify you're human",
  subtitleP1: 'Use the claw to pick up the',
  stepMove: 'Move',
  stepGrab: 'Grab',
  stepDrop: 'Drop',
  btnGrab: 'Grab',
  btnDrop: 'Drop',
  trayDropHere: 'Drop here',
  trayRelease: 'Release!',
  trayNiceCatch: 'Nice catch!',
  trayWrongToy: 'Hmm, wrong toy',
  msgEmpty: 'Came up empty. Try again.',
  msgNotOverTray: 'Move the toy over the drop zone first.',
  // The sentence brings its own articles, so labels come without one: 'fox' and 'panda' give
  // "That's the fox! Find the panda."
  msgWrongToy: (grabbed: string, target: string) => `That's the ${grabbed}! Find the ${target}.`,
  verifiedTitle: 'Verified',
  verifiedSub: "You're human. Nice catch.",
  hint: 'Joystick or ← → to move · Space to grab & drop',
  infoTitle: 'ClawGate',
  infoSub: "Catch the right toy to prove you're human.",
  infoSteps: [
    'Line the claw up right over your prize — joystick or ← →',
    'Commit. The claw dives, bites and hauls it up — red button or Space',
    'Ferry it to the hatch and let go. Wrong toy? Straight back on the pile',
  ],
  infoDone: 'Got it',
  infoCloseLabel: 'Close',
  helpLabel: 'About ClawGate',
  joyLabel: 'Move the claw',
  groupLabel: 'Claw machine verification',
}

/**
 * The texts widen to `string`, so a translation may differ in wording but not in its keys or in
 * the parameters of `msgWrongToy`.
 */
export type ClawTexts = typeof en

const zh: ClawTexts = {
  title: '验证你是人类',
  subtitleP1: '用爪子抓起',
  stepMove: '移动',
  stepGrab: '抓取',
  stepDrop: '投放',
  btnGrab: '抓取',
  btnDrop: '投放',
  trayDropHere: '放这里',
  trayRelease: '松开!',
  trayNiceCatch: '抓得漂亮!',
  trayWrongToy: '呃，抓错了',
  msgEmpty: '什么也没抓到，再试一次。',
  msgNotOverTray: '先把玩具移到投放区上方。',
  msgWrongToy: (grabbed, target) => `那是${grabbed}！请找到${target}。`,
  verifiedTitle: '已验证',
  verifiedSub: '你是人类，抓得漂亮。',
  hint: '摇杆或 ← → 移动 · 空格键 抓取 & 投放',
  infoTitle: 'ClawGate',
  infoSub: '抓对玩具来证明你是人类。',
  infoSteps: [
    '把爪子对准你的奖品——摇杆或 ← →',
    '下定决心。爪子下潜、咬住并拉起——红色按钮或空格键',
    '运到舱口然后松开。抓错了？直接弹回堆里',
  ],
  infoDone: '知道了',
  infoCloseLabel: '关闭',
  helpLabel: '关于 ClawGate',
  joyLabel: '移动爪子',
  groupLabel: '抓娃娃机验证',
}

export const LOCALE_MAP = { zh, en }

export const stepNames = ({ stepMove, stepGrab, stepDrop }: ClawTexts) => [stepMove, stepGrab, stepDrop]
