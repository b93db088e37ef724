// The page is driven by its query string alone.

export type BookMode = 'story' | 'blank'
export type Point = [x: number, y: number, z: number]

export interface StoryTexts {
  kicker: string
  title: string
  tagline: string
  intro: string
  caption: string
  note: string
}

export type PlazaBookQuery = ReturnType<typeof readBookQuery>

const sampleIntro =
  '雾从江面漫上石阶，你赶上了今夜最后一班渡船。售票的阿婆多给了你一张票，说是替人留的。船到江心，空着的那个座位上，多了一把湿透的伞。'

export function readBookQuery(search: string) {
  const query = new URLSearchParams(search)
  // Only a missing key takes the fallback. A key that is present but empty, as in `t=`, gives an
  // empty text.
  const text = (key: string, fallback: string) => query.get(key) ?? fallback
  // Just `1` switches a flag on; `true` or a bare key doesn't.
  const flag = (key: string) => query.get(key) === '1'
  function number(key: string, fallback: number) {
    // Reads a leading number and ignores what follows it, so `0.5x` counts as 0.5. Text without a
    // number gives NaN and so the fallback.
    const value = Number.parseFloat(text(key, ''))
    return Number.isFinite(value) ? value : fallback
  }
  function point(key: string) {
    const values = text(key, '').split(',').map(Number.parseFloat)
    // All or nothing: `0,0.5,3` is a point, while `1,2` and `1,2,x` give undefined, as does a
    // missing key. Callers choose their own default.
    return values.length === 3 && values.every(Number.isFinite) ? (values as Point) : undefined
  }

  const story: StoryTexts = {
    kicker: text('kick', 'vu · 故事广场'),
    title: text('t', '最后一班渡船'),
    tagline: text('g', '船上多出来的那张票，是留给谁的？'),
    intro: text('i', sampleIntro),
    caption: text('cap', '故事配图 · 馆藏'),
    note: text('n', '翻开这一页，故事才开始'),
  }
  return {
    story,
    embed: flag('embed'),
    edit: flag('edit'),
    autoopen: flag('autoopen'),
    open: flag('open'),
    p: number('p', flag('open') ? 1 : 0),
    mode: (query.get('mode') === 'blank' ? 'blank' : 'story') as BookMode,
    cover: text('cover', ''),
    cta: text('cta', '带走'),
    near: flag('near'),
    slow: flag('slow'),
    yaw: number('yaw', 0.075),
    tilt: number('tilt', 0.105),
    cam: point('cam'),
    look: point('look') ?? ([0, -0.05, 0] as Point),
    dbg: flag('dbg'),
    dbgdump: flag('dbgdump'),
  }
}
