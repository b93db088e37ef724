import type { PictureName } from '../bundledMedia.ts'
import type { Character } from '../scene.ts'
import { inOwnStyle } from './phrasebook.ts'
import { azhou } from './phrases/lives/azhou.ts'
import { guyan } from './phrases/lives/guyan.ts'
import { lingyu } from './phrases/lives/lingyu.ts'
import { xiaoman } from './phrases/lives/xiaoman.ts'
import type { AboutSelf, Manner } from './phrases/manner.ts'
import { bright } from './phrases/manners/bright.ts'
import { calm } from './phrases/manners/calm.ts'
import { dry } from './phrases/manners/dry.ts'
import { playful } from './phrases/manners/playful.ts'
import type { OwnLife } from './phrases/ownLife.ts'

const manners = { calm, bright, dry, playful }
const lives: Record<string, OwnLife> = { zoririduv: lingyu, 林小满: xiaoman, 顾砚: guyan, 阿舟: azhou }

/** A character as the built-in writer plays it; one that the user made has no life written for it. */
export interface Talker {
  manner: Manner
  life?: OwnLife
  /** Its own answers to questions about it; for the others the manner has some. */
  about: Partial<Record<AboutSelf, string>>
}

/** The manner that matches the most words of the persona; without a match, a stable choice for this character. */
function mannerOf({ key, style, persona, impression, occupation }: Character): Manner {
  // The user's own words for its style weigh more than a long story about it
  const words = `${style} ${style} ${style} ${impression} ${persona} ${occupation}`
  const scores = Object.values(manners).map((manner) => ({
    manner,
    score: words.match(manner.cues)?.length ?? 0,
  }))
  const best = Math.max(...scores.map(({ score }) => score))
  // The dry manner is chosen only when the persona asks for it
  const fitting = scores.filter(({ manner, score }) => score === best && (best > 0 || manner !== dry))
  const number = Array.from(key).reduce((sum, char) => sum + (char.codePointAt(0) ?? 0), 0)
  return fitting[number % fitting.length]?.manner ?? calm
}

function aboutOf({ name, age, occupation, persona }: Character, manner: Manner): Talker['about'] {
  const [, likes] =
    /(?<!不)(?:喜欢|爱(?=[打看听玩吃喝唱画弹]))[：:]?\s*([^。；;，\n的]{2,40})(?=[。；;，\n]|$)/.exec(
      persona,
    ) ?? []
  const [, place] = /住在([^，。；;\n]{1,12})/.exec(persona) ?? []
  const own = {
    whoAreYou: occupation ? `我是${name}。|${occupation}。` : `我是${name}。`,
    yourAge: age ? `${age} 岁。` : '这个先保密。',
    yourJob: occupation ? `${occupation}。` : '什么都做一点。',
    yourPlace: place ? `我住在${place}。` : '离你一条消息远的地方。',
    yourLikes: likes ? `喜欢${likes}。` : '喜欢听你说话。|这句不是客气。',
    yourFamily: '家里的事，以后慢慢讲给你听。',
  }
  // What users have written must not be read as a slot or as a further line of a table
  const asLine = (text: string) => inOwnStyle(text.replace(/[{}]/g, '').replaceAll('\n', ' '), manner)
  return Object.fromEntries(Object.entries(own).map(([about, line]) => [about, asLine(line)]))
}

export function talkerOf(character: Character): Talker {
  const life = Object.hasOwn(lives, character.key) ? lives[character.key] : undefined
  const manner = life ? manners[life.manner] : mannerOf(character)
  return { manner, life, about: { ...aboutOf(character, manner), ...life?.about } }
}

/** Pictures that anybody could have taken. */
export const anyonesPictures: PictureName[] = ['moon', 'noodles', 'tea', 'sea', 'rain-window', 'plum']
