/** The playful desk widgets, drawn by `WidgetWall`. `WidgetBody` draws every other kind. */
const wallKinds = new Set([
  'cat',
  'orange',
  'monster',
  'snake',
  'g2048',
  'puzzle',
  'paint',
  'mood',
  'flip',
  'fish',
  'photo',
  'count',
  'music',
  'wheel',
  'quote',
])

export const isWallWidget = (kind = '') => wallKinds.has(kind)

/** The widget catalogue names a widget as it shows it. */
const kindsByName = new Map([
  ['桌面萌宠·小熊猫', 'redpanda'],
  ['喵喵摆件', 'cat'],
  ['橘子树·心情盆栽', 'orange'],
  ['电子宠物·小怪兽', 'monster'],
  ['迷你贪吃蛇', 'snake'],
  ['2048·小方块', 'g2048'],
  ['每日一拼·拼图', 'puzzle'],
  ['小画家·涂鸦板', 'paint'],
  ['今日心情·画一画', 'mood'],
  ['小汽车时钟', 'car'],
  ['翻页时钟·随乐动', 'flip'],
  ['鱼缸天气', 'fish'],
  ['图片精选', 'photo'],
  ['倒数日', 'count'],
  ['音乐频谱', 'music'],
  ['摩天轮·转转乐', 'wheel'],
  ['每日一句·好运签', 'quote'],
])

export const widgetNameOf = (kind: string) => [...kindsByName].find(([, one]) => one === kind)?.[0]

export const widgetKindOf = (name: string) => kindsByName.get(name) ?? 'quote'
