/*
 * Lays a life out as one plain text of titled chapters, oldest entries first, under a heading with
 * name, home and day count. The diary is added only once it is unlocked.
 */
import type { Life } from '../../simulation/lifeState.ts'

/**
 * A chapter without entries vanishes together with its title, so a young life shows no empty
 * headings.
 */
const chapter = (title: string, lines: string[]) =>
  lines.length ? `\n${title}\n${'—'.repeat(12)}\n${lines.join('\n\n')}\n` : ''

/** A life exported as plain text, without what is still locked for the user. */
export function lifeAsText(life: Life): string {
  return [
    `${life.name}\n${life.environment.city} · ${life.environment.name}\n从 ${life.startedOn} 开始，第 ${life._cumulative_days} 天\n`,
    chapter(
      '时间线',
      life.timeline.map(({ date, title, description }) => `${date}　${title}\n${description}`),
    ),
    chapter(
      '经历',
      life.events.map(({ date, description, outcome }) =>
        [`${date}　${description}`, outcome].filter(Boolean).join('\n'),
      ),
    ),
    chapter(
      '梦',
      life.dreams.map(({ date, content }) => `${date}　${content}`),
    ),
    chapter(
      '信',
      life.letters.map(({ date, title, content }) => `${date}　${title}\n${content}`),
    ),
    life.diaryUnlocked
      ? chapter(
          '日记',
          life.diary.map(({ date, weather, content }) => `${date}　${weather}\n${content}`),
        )
      : '',
  ].join('')
}
