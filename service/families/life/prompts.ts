/*
 * Builds the Chinese prompts with which a model words a life. voicePrompt says who is speaking,
 * worldPrompt asks for home, work, friends and goal, and dayPrompt asks for the texts of one day
 * that the rules have already decided. Both of the latter show the JSON form that the answer must
 * take.
 */
import type { Life } from '../../simulation/lifeState.ts'
import type { StoredCharacter } from '../../store/characters/characterRecord.ts'

const MOST_PERSONA = 6000

const settingNames: Record<string, string> = {
  modern: '现代',
  fantasy: '奇幻',
  xianxia: '仙侠',
  wuxia: '武侠',
}

/**
 * Drops empty, false and undefined parts, so optional lines can be written as conditions.
 */
const lines = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join('\n')

/** A character that only the device knows speaks from the profile that its life began with. */
export const voicePrompt = (life: Life, character?: StoredCharacter) =>
  lines(
    `你是${life.name}，过着自己的生活。“对方”是常和你聊天的那个人。只输出一个 JSON 对象。`,
    character?.occupation,
    (character?.persona || life.about)?.slice(0, MOST_PERSONA),
    character?.style && `说话风格：${character.style}`,
    character?.boundaries && `避免：${character.boundaries}`,
  )

export const worldPrompt = (life: Life) =>
  lines(
    `为自己写一份生活档案，背景是${settingNames[life.setting] ?? '现代'}世界。设定里提到的地方和人照用，其余贴合性格补全，写得具体。`,
    '三位朋友；工作日和周末各五到八条日程，时间写成 08:30；目标分四步。格式：',
    JSON.stringify({
      home: {
        city: '城市',
        district: '街区',
        name: '住处',
        housing: '居住方式',
        description: '一两句',
        neighbors: '一两句',
      },
      job: { company: '单位', position: '职位', industry: '行业' },
      friends: [{ name: '名字', emoji: '🌾', relationship: '关系' }],
      weekday: [{ time: '08:30', activity: '做什么' }],
      weekend: [{ time: '09:30', activity: '做什么' }],
      goal: { description: '人生目标', steps: ['第一步'] },
    }),
  )

/**
 * Looks up the page, dream, letter and events by date, so the day must have been lived before.
 */
export function dayPrompt(life: Life, day: string): string {
  const onDay = ({ date }: { date: string }) => date === day
  const page = life.diary.find(onDay)
  const dream = life.dreams.find(onDay)
  const letter = life.letters.find(onDay)
  const { environment, career } = life
  // JSON.stringify leaves undefined members out: on a day without a dream or letter, the format
  // doesn't ask for one.
  return lines(
    `你住在${environment.city}的${environment.name}，在${career.company}做${career.position}。`,
    `${day}，${page?.weather}，心情${page?.mood}。这一天发生的事：`,
    ...(life.log.history.find(onDay)?.events ?? []),
    '用你自己的口吻写下面的内容。事情不增不改，可以写细节和心里话。',
    'diary：这一天的日记，100 到 250 字，可以分段。',
    dream && `dream：这一夜的梦，一两句，大意是：${dream.content}`,
    letter &&
      `letter：写给对方的信，称对方为“你”，150 到 300 字，末尾署名。大意是：${letter.title}。${letter.content}`,
    `格式：${JSON.stringify({ diary: '…', dream: dream && '…', letter: letter && { title: '…', content: '…' } })}`,
  )
}
