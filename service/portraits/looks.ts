import { pick, seededRandom } from '../random.ts'
import { backgrounds, type outfits, patterns } from './scenery.ts'

/** Everything that decides a portrait. Numbers are variants of the portrait set, colours are `#rrggbb`. */
export interface Looks {
  head: number
  hair: number
  eyes: number
  eyebrows: number
  nose: number
  mouth: number
  /** 0 for none. */
  glasses: number
  earrings: boolean
  freckles: boolean
  hairColour: string
  skinColour: string
  outfit: keyof typeof outfits
  outfitColour: string
  background: keyof typeof backgrounds
  pattern: keyof typeof patterns
}

export interface PortraitSubject {
  /** The same seed always gives the same person. */
  seed: string
  /** "男" or "male", "女" or "female"; otherwise the appearance tells, or the seed. */
  gender?: string
  /** Free text. Hair, glasses, clothes and their colours are taken from it. */
  appearance?: string
  /** Single features chosen by hand. */
  looks?: Partial<Looks>
}

type ByWords<T> = [words: RegExp, value: T][]

/** The flattering variants; the rest of the set has bald heads and scowls. */
const variants = {
  woman: {
    head: 2,
    hair: [13, 14, 15, 16, 19, 21, 23, 29, 32, 35, 40, 41, 42, 45, 46, 48],
    eyes: [2, 11, 21, 23, 4],
    eyebrows: [2, 5, 7, 9],
    nose: [2, 4, 6],
    mouth: [1, 2, 3, 13],
    hairstyles: [
      [/卷|波浪/, [35, 32, 18]],
      [/丸子|盘发|发髻/, [14, 45, 46]],
      [/马尾|辫/, [42, 48, 29]],
      [/短发|齐耳/, [19, 17, 10]],
      [/长.{0,3}发|长直|及腰|披肩/, [15, 16, 21, 23]],
    ] as ByWords<number[]>,
  },
  man: {
    head: 3,
    hair: [3, 4, 6, 7, 8, 11, 12, 20, 43],
    eyes: [2, 4, 6, 12, 20],
    eyebrows: [2, 7, 10, 12],
    nose: [1, 4, 5],
    mouth: [1, 2],
    hairstyles: [
      [/卷/, [5, 9]],
      [/寸头|板寸/, [1, 2]],
      [/长发|马尾|束发/, [29, 17]],
    ] as ByWords<number[]>,
  },
}

const colourWords: [words: RegExp, hair: string, cloth: string][] = [
  [/银|灰/, '#a9abb3', '#9a9da3'],
  [/白/, '#c4c2c6', '#f1ebdf'],
  [/金|黄/, '#d3a558', '#dba94e'],
  [/粉/, '#dc949f', '#e3a3a8'],
  [/红|橘|橙/, '#b0553a', '#b9563f'],
  [/蓝/, '#47618f', '#4d6a92'],
  [/紫/, '#735990', '#7f6791'],
  [/绿|青/, '#4f7a63', '#5b7f68'],
  [/棕|褐|栗|咖|茶/, '#74503a', '#8d674b'],
  [/黑/, '#332e33', '#45434b'],
]
const hairColours = ['#332e33', '#332e33', '#35394a', '#4a362f', '#5f4234', '#7d5238', '#9a6a45']
const skinColours = ['#fde7d6', '#fbe0c9', '#f6d5b8', '#efc8a6']
const outfitColours = ['#5b7f68', '#b9654c', '#4d6a92', '#d2a04f', '#86657f', '#4b5160', '#c9868a', '#4f8587']

const outfitWords: ByWords<Looks['outfit']> = [
  [/[长道战锦]袍|长衫|襦裙|汉服|劲装|古装/, 'robe'],
  [/围裙/, 'apron'],
  [/卫衣|帽衫|运动服/, 'hoodie'],
  [/西装|外套|风衣|大衣|夹克|制服/, 'jacket'],
  [/高领/, 'turtleneck'],
  [/衬衫|衬衣|校服/, 'shirt'],
  [/毛衣|针织|T恤|裙/i, 'sweater'],
]
const everydayOutfits = ['sweater', 'shirt', 'jacket', 'turtleneck', 'hoodie'] as const

const LONGEST_APPEARANCE = 1000

const byWords = <T>(table: ByWords<T>, text: string) => table.find(([words]) => words.test(text))?.[1]
const keysOf = <T extends object>(record: T) => Object.keys(record) as (keyof T)[]

/** The colour named closest before a thing: in "白衬衫黑发" the hair is black. */
function colourOf(thing: RegExp, text: string) {
  const end = text.search(thing)
  const before =
    end < 0
      ? ''
      : (text
          .slice(Math.max(0, end - 6), end)
          .split(/[，。、；,;\s]/)
          .at(-1) ?? '')
  for (const char of Array.from(before).reverse()) {
    const colour = colourWords.find(([words]) => words.test(char))
    if (colour) return { hair: colour[1], cloth: colour[2] }
  }
}

function genderIn(text: string): keyof typeof variants | undefined {
  const [word] =
    /女|小姐|姑娘|\b(?:female|woman|girl)\b|男|先生|少年|大叔|\b(?:male|man|boy)\b/i.exec(text) ?? []
  if (!word) return
  return /女|姐|娘|female|woman|girl/i.test(word) ? 'woman' : 'man'
}

/** What the words name is taken from them; the seed decides the rest. */
export function looksOf({ seed, gender = '', appearance = '', looks }: PortraitSubject): Looks {
  const text = appearance.slice(0, LONGEST_APPEARANCE)
  const random = seededRandom(seed)
  const any = <T>(from: readonly T[]) => pick(from, random)
  // Every choice is drawn, needed or not, so that one more word doesn't change the other features
  const named = <T>(value: T | undefined, from: readonly T[]) => {
    const drawn = any(from)
    return value ?? drawn
  }
  const kind = named(genderIn(gender) ?? genderIn(text), keysOf(variants))
  const own = variants[kind]
  const outfit = outfitWords.find(([words]) => words.test(text))
  const hasGlasses = /眼镜/.test(text) ? !/[不没]戴眼镜/.test(text) : undefined
  const frame = any([1, 3, 4])
  return {
    head: own.head,
    hair: any(byWords(own.hairstyles, text) ?? own.hair),
    eyes: any(own.eyes),
    eyebrows: any(own.eyebrows),
    nose: any(own.nose),
    mouth: any(own.mouth),
    glasses: named(hasGlasses, [!text, false, false, false, false, false, false]) ? frame : 0,
    earrings: (random() < 0.4 && kind === 'woman') || /耳[环钉坠]/.test(text),
    freckles: /雀斑/.test(text),
    hairColour: named(colourOf(/发(?![光亮现生])|马尾|丸子头|寸头|长直/, text)?.hair, hairColours),
    skinColour: named(/小麦|古铜|黝黑/.test(text) ? '#dcab82' : undefined, skinColours),
    outfit: named(outfit?.[1], everydayOutfits),
    outfitColour: named(outfit && colourOf(outfit[0], text)?.cloth, outfitColours),
    background: any(keysOf(backgrounds)),
    pattern: any(keysOf(patterns)),
    ...looks,
  }
}
