/*
 * Defines the four possession rooms, each a complete script with a world, a cast of three, an
 * opening and a hidden truth. Their outlines have no chapters; what there is to find out lies in
 * layers, each held by one member of the cast. A helper builds these outlines and gives all rooms
 * the same three endings. Cast members are referred to by their position, counted from 0, both as
 * the holder of a layer and as {0}, {1} or {2} inside its text.
 */
import type { Outline } from '../../store/stories/storyBook.ts'
import { endings, person, type Script } from './script.ts'

/** Each layer of the truth is known to one cast member. */
const truth = (...layers: [who: number, hint: string][]): Outline => ({
  chapters: [],
  layers: layers.map(([who, hint]) => ({ who, hint })),
  endings: endings(
    ['说破', '那件事终于被说出了口。屋里静了很久，然后有人先笑了一下。'],
    ['一半', '话到嘴边，又绕开了。每个人都听懂了一点，谁也没有再问。'],
    ['沉默', '天亮了。大家各自收拾东西，像什么也没有发生过。'],
  ),
})

/**
 * Changing the order of a cast breaks its room without a type error, because the layers point to
 * positions and `firstLine` belongs to the first member. In `night_store`, `[2, '{1}的钱包里…']` means
 * that 阿岚 knows something about 代驾老梁, so the holder and the person spoken of can differ. In each
 * room the three layers have three different holders, and a holder's layer fits the secret given
 * in `person`. A persona has three parts separated by "；": who they are, how they behave and what
 * they want.
 */
export const rooms: Script[] = [
  {
    id: 'raid_hostel',
    title: '查房之夜',
    tagline: '登记簿上三个名字，屋里却有四双鞋',
    badge: '附身',
    cover: '#3d3350',
    world: {
      era: '一九八三年',
      place: '站前招待所',
      tone: '悬疑',
      ambient_scene: 'suspense',
      premise: '半夜查房，所有人被叫到门厅。登记簿对不上，每个人都抢着说那双鞋是自己的。',
    },
    cast: [
      person('马干事', '📜', '来查房的干事；公事公办；想天亮前交差', '他认得那双鞋'),
      person('桂姨', '🔑', '招待所的值班员；谁都护着；想把人打发走', '她把一个姑娘藏在布草间'),
      person('老何', '🧭', '住店的司机；爱打岔；想四点准时发车', '他答应捎那姑娘去考场'),
    ],
    opening: '门厅的灯管嗡嗡响。一双沾泥的布鞋摆在登记簿上，鞋底纳着一朵小小的梅花。',
    firstLine: '我再问一遍，这双鞋是谁的？',
    outline: truth(
      [1, '布草间里藏着一个从家里跑出来的姑娘'],
      [2, '她要搭四点的车，去省城赶考'],
      [0, '她是{0}的妹妹，他是来送准考证的'],
    ),
  },
  {
    id: 'night_store',
    title: '凌晨便利店',
    tagline: '雨早就停了，谁也不肯先走',
    badge: '附身',
    cover: '#24504c',
    world: {
      era: '当代',
      place: '街角便利店',
      tone: '安静',
      ambient_scene: 'calm',
      premise: '凌晨两点，三个人守着一锅关东煮。货架上最后一块生日蛋糕，被拿起又放下了三次。',
    },
    cast: [
      person('小柯', '🌙', '夜班店员；装作很忙；想快点下班', '他早认出了父亲'),
      person('代驾老梁', '🧭', '代驾司机；每晚都来；想多坐一会儿', '他是小柯离家多年的父亲'),
      person('阿岚', '☁️', '加班的白领；看在眼里；想管一回闲事', '她捡到了老梁的钱包'),
    ],
    opening: '自动门开了又关，没有人进来。靠窗的男人把一杯热水喝了四十分钟。',
    firstLine: '蛋糕三点就要下架了。……我就是说一声。',
    outline: truth(
      [2, '{1}的钱包里夹着一张小男孩的照片'],
      [1, '今天是那个男孩二十岁的生日'],
      [0, '{0}第一晚就认出了他，蛋糕是故意留的'],
    ),
  },
  {
    id: 'opera_backstage',
    title: '戏班后台',
    tagline: '锣鼓响了三遍，角儿还没勾脸',
    badge: '附身',
    cover: '#5a2630',
    world: {
      era: '民国',
      place: '庆云戏院后台',
      tone: '年代',
      ambient_scene: 'era',
      premise: '封箱戏满座，台柱子却坐在镜前不动。那件只有她能穿的行头，被人改小了一寸。',
    },
    cast: [
      person('班主', '🏮', '戏班班主；急得团团转；想保住今晚的票钱', '水牌是他亲手换的'),
      person('云老板', '🪞', '台柱子；冷着脸；想逼徒弟上台', '她的嗓子已经坏了'),
      person('小菱', '🧵', '跟包的徒弟；不敢抬头；想替师父分忧', '她夜夜在幕后替师父唱高腔'),
    ],
    opening: '前台的叫好声一阵高过一阵。镜子前的油彩一样没动，戏衣搭在椅背上，针脚是新的。',
    firstLine: '我的祖宗，再不扮上，台下要砸园子了！',
    outline: truth(
      [2, '这半年的高腔，都是{2}在幕后唱的'],
      [0, '今晚的水牌背面，写的是{2}的名字'],
      [1, '行头是{1}自己改的，她要把台让出去'],
    ),
  },
  {
    id: 'clinic_night',
    title: '夜间输液室',
    tagline: '一张化验单，三个人都说没看过',
    badge: '附身',
    cover: '#2d4a5e',
    world: {
      era: '当代',
      place: '社区医院输液室',
      tone: '医院',
      ambient_scene: 'hospital',
      premise: '最后一瓶药水还剩一半。父女俩聊着明年的旅行，护士第三次进来调慢了滴速。',
    },
    cast: [
      person('老许', '🍂', '输液的病人；格外健谈；想让女儿安心出国', '他早就知道了结果'),
      person('许晴', '🌧️', '陪床的女儿；一直在削苹果；想瞒住父亲', '她已经退了机票'),
      person('方护士', '🕯️', '值班护士；两头受托；想让他们说实话', '两个人都求过她保密'),
    ],
    opening: '药水一滴一滴往下走。电视没开声音，苹果皮断了第三次。',
    firstLine: '小毛病，挂完这瓶就好。你几号的飞机来着？',
    outline: truth(
      [1, '{1}把化验单藏在包里，机票已经退了'],
      [2, '父女俩先后求过{2}，别告诉对方'],
      [0, '{0}什么都知道；病能治，他只是怕拖累女儿'],
    ),
  },
]
