/*
 * Writes a character's diary page, letter and dream for one day from the state of its life and a
 * stock of fixed texts. Recent pages and dreams go to pickFresh, to steer it away from repeats.
 * The functions only return what they made, so the caller has to store it, including the step that
 * dreamOf hands back for the serial.
 */
import type { LifeDream, LifeLetter } from '../../contract/characters/life.ts'
import { festivalsOn } from './days.ts'
import { type Life, moodWord, pickFresh, type Random } from './lifeState.ts'
import { dreams, type Happening, serialDream } from './worlds.ts'

/** The diary entry narrates the day in the first person. */
export function diaryOf(life: Life, day: string, today: Happening[], aside: string, random: Random): string {
  const lately = life.diary.slice(-2).map(({ content }) => content)
  const pickLine = (lines: string[]) => pickFresh(lines, (line) => line, lately, random)
  const openings = ['今天', '写字的时候手有点凉。', '灯调暗了一点。', `${life.weather?.condition}。`]
  const thoughts = [
    '想把这件事讲给你听，又怕讲出来就变小了。',
    '不知道你今天过得怎么样。',
    '有些话留到见面再说。',
    '你上次说的话，我还记着。',
    '好，睡了。',
  ]
  const festival = festivalsOn(day)[0]
  return [
    pickLine(openings),
    ...today.map(({ text }) => text),
    aside,
    festival && `${festival.name}，${festival.description}。`,
    pickLine(thoughts),
  ]
    .filter(Boolean)
    .join('\n')
    .replace(/^今天\n/, '今天，')
}

export function letterFor(life: Life, day: string, lived: number): LifeLetter | undefined {
  const letter = (type: string, title: string, content: string): LifeLetter => ({
    id: `${type}-${day}`,
    type,
    title,
    date: day,
    content,
    read: false,
  })
  // Looks at the last seven events, not the last seven days, and relies on events running from old
  // to new.
  const recent = life.events.slice(-7).findLast(({ sentiment }) => sentiment === 'positive')
  if (lived === 1) {
    return letter(
      'special',
      '第一封信',
      `我住下来了。\n${life.environment.description}\n地址写在信封上，你想来的时候，不用提前说。\n——${life.name}`,
    )
  }
  // Stands before the mood check, so a low mood on day 14 still gives the letter for week 2.
  if (lived % 7 === 0) {
    return letter(
      'weekly',
      `第${lived / 7}周`,
      `这一周过得${moodWord(life.mood.level)}。\n${recent ? `最想告诉你的是：${recent.description}` : '没什么大事，这样也很好。'}\n你呢？\n——${life.name}`,
    )
  }
  if (life.mood.level < 0.32) {
    return letter('missing', '有点想你', `今天不太好，写几个字就好多了。不用急着回我。\n——${life.name}`)
  }
  return undefined
}

/** A dream in every other night; the serial goes on now and then. */
export function dreamOf(life: Life, day: string, random: Random): { dream?: LifeDream; step: number } {
  if (random() < 0.5) return { step: life.dreamStep }
  const episode = serialDream.episodes[life.dreamStep]
  // While episodes remain, a night brings the next one with 0.5 × 0.4 = 20% and another dream with
  // 30%. After the last, the lookup gives undefined and the other dreams take the whole 50%.
  if (episode && random() < 0.4) {
    const dream = {
      date: day,
      content: episode,
      mood_tag: 'romantic',
      arc: serialDream.name,
      arc_step: life.dreamStep + 1,
    }
    return { dream, step: life.dreamStep + 1 }
  }
  const lately = life.dreams.slice(-4).map(({ content }) => content)
  const { mood, text } = pickFresh(dreams, (dream) => dream.text, lately, random)
  return { dream: { date: day, content: text, mood_tag: mood }, step: life.dreamStep }
}
