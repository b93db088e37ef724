// The words from which a story is told when no text model is configured.
import type { Outline } from '../../store/stories/storyBook.ts'
import { chapter, endings } from './script.ts'

/**
 * Grouped by what happens in the story. The braces are ordinary characters in these strings and
 * stay until the teller fills them in, unlike `${place}` in the outline below, which is filled at
 * once. Lines of one group are variants of each other, so where a group has a placeholder, each of
 * its lines carries it: `look` needs {place}, `learn` needs {fact}, `roomIdle` needs {who}. The
 * `learn` lines bring their own full stop, so the facts in an outline are written without one.
 */
export const phrases = {
  look: [
    '你在{place}停下来，把眼前的东西一样一样看过去。',
    '{place}比想象中安静，你放轻了脚步。',
    '你绕到{place}，有个细节和别人说的对不上。',
  ],
  directed: ['事情忽然转了个方向：{message}。'],
  learn: ['你慢慢明白过来：{fact}。', '有件事再也藏不住了：{fact}。'],
  passed: ['你屏住一口气。只差一点，可到底是成了。', '那一瞬间很长。等你回过神，最难的一步已经过去。'],
  failed: ['你慢了半拍。事情没有照你想的走，代价结结实实落在身上。', '没成。你缓了好一阵，才重新站稳。'],
  looming: ['眼前有件要冒险的事，做不做由你：{crisis}。'],
  guarded: ['你问得太多了。', '这件事，你是听谁说的？', '有些事知道了，就放不下了。'],
  warm: ['……原来你也看出来了。', '我还以为，不会有人问起。', '走吧，这回我跟你一起。'],
  inner: ['也许这个人靠得住。', '再问一句，我大概就全说了。'],
  roomIdle: [
    '{who}张了张嘴，又把话咽了回去。',
    '没有人接话。{who}低头看着自己的手。',
    '{who}朝门口望了一眼，像是有话没说。',
  ],
  roomEvasive: ['没什么，真的没什么。', '别看我，我什么都不知道。', '……再等等吧。'],
  roomStirred: ['这句话落下去，屋里静了一静。', '有人的手停在了半空。'],
  roomAdmits: ['……既然说到这里，我也不瞒了。', '是。是这么回事。'],
}

/** Fits any world: used for one that the player made. */
export const plainOutline = (place: string): Outline => ({
  chapters: [
    chapter(
      '来到这里',
      '弄清眼前发生了什么',
      `${place}、僻静的角落`,
      ['这里最近有过一次没人愿提的变故', '{0}知道的比说出来的多'],
      '追上那个转身就走的人',
      '抓住了线头',
      '一张字条、一把旧钥匙',
    ),
    chapter(
      '水面之下',
      '找出被瞒着的那件事',
      `上锁的房间、${place}`,
      ['每个人的说法里都少了同一段时间', '{0}的隐瞒是为了护着一个人'],
      '闯进那个不许人进的地方',
      '看见了真相',
      '一封没寄的信、半张照片',
    ),
    chapter(
      '落定',
      '给这件事一个交代',
      `${place}、来时的路口`,
      ['这件事从一开始就和你有关', '{0}一直在等有人先开口'],
      '说服{0}一起面对',
      '把话说开了',
    ),
  ],
  endings: endings(
    ['水落石出', '该说的都说了。你离开的时候，{0}一直送到路口。'],
    ['留一盏灯', '事情过去了，只是有些话再没有机会说。'],
    ['未了', '你走出很远才发觉，有样东西永远留在了那里。'],
  ),
})
