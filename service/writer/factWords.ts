import type { Learnt } from '../store/chats/facts.ts'

/** What a character has learnt, as it would say it to the user. */
export const factWords: Record<Learnt['kind'], (value: string) => string> = {
  name: (value) => `你叫${value}`,
  birthday: (value) => `你生日是${value}`,
  pet: (value) => `你家的${value}`,
  job: (value) => `你是${value}`,
  place: (value) => `你在${value}`,
  dislikes: (value) => `你不喜欢${value}`,
  likes: (value) => `你喜欢${value}`,
  plan: (value) => `你要${value}`,
  note: (value) => value,
}
