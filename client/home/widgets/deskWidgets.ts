/**
 * Lists the label and usual size of the desk widgets, keyed by the kind that a block carries as
 * its widgetKey. usualSize takes the size from here unless one is stored for the kind, and gives 2
 * by 2 to a kind without an entry. placeWidget writes the size it is given into the new block.
 */
interface DeskWidget {
  label: string
  /** Usual size in cells of the home grid. */
  w: number
  /**
   * Rows, after the columns in w: weather is 2 wide and 3 high.
   */
  h: number
}

/** The built-in desk widgets by kind. */
export const deskWidgetDefaults: Record<string, DeskWidget> = {
  digital: { label: '数字时钟', w: 2, h: 2 },
  analog: { label: '模拟时钟', w: 2, h: 2 },
  weatherclock: { label: '天气时钟', w: 4, h: 2 },
  transparent: { label: '透明时钟', w: 2, h: 1 },
  bigclock: { label: '大字体时钟', w: 4, h: 2 },
  weather: { label: '天气卡片', w: 2, h: 3 },
  calendar: { label: '日历卡片', w: 2, h: 2 },
  music: { label: '音乐播放器', w: 4, h: 2 },
  steps: { label: '步数卡片', w: 4, h: 1 },
  search: { label: '搜索栏', w: 4, h: 1 },
  quote: { label: '每日一句', w: 4, h: 2 },
  countdown: { label: '倒计时', w: 2, h: 2 },
  photo: { label: '图片相框', w: 2, h: 2 },
  album: { label: '相册相框', w: 2, h: 2 },
  fish: { label: '电子木鱼', w: 2, h: 2 },
  poem: { label: '每日诗词', w: 2, h: 2 },
  history: { label: '历史上的今天', w: 4, h: 1 },
  water: { label: '喝水提醒', w: 4, h: 1 },
  coin: { label: '抛硬币', w: 2, h: 2 },
  almanac: { label: '黄历宜忌', w: 2, h: 2 },
  note: { label: '便签', w: 2, h: 2 },
  worldclock: { label: '世界时钟', w: 4, h: 1 },
  anniv: { label: '纪念日', w: 2, h: 2 },
  iconpack: { label: '图标包', w: 2, h: 2 },
  wallpaper: { label: '动态壁纸', w: 4, h: 2 },
}
