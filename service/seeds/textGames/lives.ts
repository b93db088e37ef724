/*
 * Supplies the worlds, role cards, talents and turning points of a life simulation as data. A
 * stage is built from three ways to go, and each becomes an option that names the attribute it is
 * tried with and the aspect it adds to. Stage texts hold placeholders such as {school} and {city},
 * whose names match the keys of a world's `places`, so the same seven stages suit every world
 * here.
 */
import type { LifeAttribute } from '../../../contract/play/textGames.ts'

/**
 * The type below is derived from this list, so a new aspect is added here. The order differs from
 * the one in which a stage offers its options.
 */
export const aspects = ['happy', 'achieve', 'relation'] as const
export type Aspect = (typeof aspects)[number]

/** `attribute` decides whether it succeeds; `aspect` is what it adds to. */
export interface LifeOption {
  label: string
  attribute: LifeAttribute
  aspect: Aspect
}

export interface Crossroads {
  text: string
  options: LifeOption[]
}

export const lifeWorlds = [
  {
    id: 'modern',
    name: '烟火人间',
    desc: '当代的小城与大城，普通人的一生',
    places: { home: '一座靠江的小城', school: '学校', city: '省城' },
  },
  {
    id: 'ancient',
    name: '旧时江南',
    desc: '书院、商船与科举的年代',
    places: { home: '运河边的小镇', school: '书院', city: '京城' },
  },
  {
    id: 'future',
    name: '远星殖民地',
    desc: '穹顶之下，离地球很远',
    places: { home: '第七号穹顶', school: '学舱', city: '轨道城' },
  },
]

/**
 * The points of each card add up to 3, which keeps the starts even. An attribute that a card
 * doesn't name is absent, not 0, so adding up needs a default.
 */
export const roleCards: {
  id: string
  name: string
  birth: string[]
  points: Partial<Record<LifeAttribute, number>>
}[] = [
  {
    id: 'plain',
    name: '寻常人家',
    birth: ['家境平常', '皮实', '运气不坏'],
    points: { constitution: 2, luck: 1 },
  },
  { id: 'scholar', name: '书香门第', birth: ['满屋是书', '早慧'], points: { intelligence: 3 } },
  { id: 'merchant', name: '商贾之家', birth: ['衣食无忧', '能说会道'], points: { wealth: 2, charisma: 1 } },
]

/**
 * The grade follows from the points and is not passed in: 1 gives 普通, 2 gives 稀有.
 */
const talent = (id: string, name: string, attribute: LifeAttribute, points: number) => ({
  id,
  name,
  attribute,
  points,
  grade: points > 1 ? '稀有' : '普通',
})

export const talents = [
  talent('sleeper', '沾枕就睡', 'constitution', 1),
  talent('iron', '铁打的身子', 'constitution', 2),
  talent('curious', '刨根问底', 'intelligence', 1),
  talent('memory', '过目不忘', 'intelligence', 2),
  talent('smile', '爱笑', 'charisma', 1),
  talent('friendly', '自来熟', 'charisma', 2),
  talent('thrifty', '精打细算', 'wealth', 1),
  talent('charmed', '逢凶化吉', 'luck', 2),
]

type Way = [label: string, attribute: LifeAttribute]

/** Each stage offers a way to achievement, one to closeness and one to happiness, in that order. */
const stage = (age: number, text: string, achieve: Way, relation: Way, happy: Way) => ({
  age,
  text,
  options: (['achieve', 'relation', 'happy'] as const).map((aspect): LifeOption => {
    // Looks up the way by the aspect's name, so the option is labelled correctly whatever the
    // order of the list. At the age of 7, 坐到第一排 becomes an option with the attribute
    // `intelligence` and the aspect `achieve`. In each stage below the three ways use three
    // different attributes.
    const [label, attribute] = { achieve, relation, happy }[aspect]
    return { label, attribute, aspect }
  }),
})

/** The ages at which a life turns. Texts and options are used when there is no model. */
export const stages = [
  stage(
    7,
    '{hero}第一天走进{school}，什么都是新的。',
    ['坐到第一排', 'intelligence'],
    ['把点心分给同桌', 'charisma'],
    ['溜出去爬树', 'constitution'],
  ),
  stage(
    18,
    '去{city}的路就在眼前，家里的灯还亮着。',
    ['去{city}赶考', 'intelligence'],
    ['留下帮衬家里', 'wealth'],
    ['背上包去远行', 'luck'],
  ),
  stage(
    26,
    '{hero}攒下了第一笔钱，也有了放不下的人。',
    ['盘下一间小店', 'wealth'],
    ['把心里话说出口', 'charisma'],
    ['去学惦记多年的手艺', 'intelligence'],
  ),
  stage(
    36,
    '一个难得的机会和一封家书同一天到了。',
    ['咬牙接下重担', 'constitution'],
    ['把父母接到身边', 'wealth'],
    ['换一种活法', 'luck'],
  ),
  stage(
    48,
    '多年不见的老友深夜登门，说自己走投无路了。',
    ['拉他合伙再拼一次', 'charisma'],
    ['替他还上欠债', 'wealth'],
    ['陪他去爬一趟山', 'constitution'],
  ),
  stage(
    62,
    '忙了大半辈子，{hero}忽然有了大把的时间。',
    ['把本事写成书', 'intelligence'],
    ['去和故人和解', 'charisma'],
    ['买个小院种花', 'wealth'],
  ),
  stage(
    75,
    '黄昏变得很长，还有一件事一直没做。',
    ['收最后一个徒弟', 'intelligence'],
    ['把大家都叫回来吃饭', 'luck'],
    ['再回一次出生的地方', 'constitution'],
  ),
]
