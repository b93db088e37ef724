/*
 * Fills the memory books of the first user with notes, facts about the user learnt by characters,
 * and one finished chat archive. Times are counted back from the service clock. The characters
 * have to exist before this runs, because facts are attached to them by id.
 */
import type { ArchivedMessage } from '../../contract/characters/imports.ts'
import type { Service } from '../service.ts'
import { characters } from '../store/characters/characters.ts'
import { chatArchives } from '../store/chats/chatArchives.ts'
import { type FactKind, facts } from '../store/chats/facts.ts'
import { memoryBooks, type UserNote } from '../store/chats/memoryBooks.ts'
import { DAY_MS } from '../time.ts'

/**
 * The second value is the age in days, so a larger number means an older note.
 */
const notes: [type: UserNote['source_type'], daysAgo: number, content: string][] = [
  ['manual', 1, '心情不好的时候，先听我说完，别急着出主意。'],
  ['manual', 4, '咖啡只能上午喝，下午喝了会失眠。'],
  ['legacy_shared', 40, '小时候在海边住过三年，到现在听见浪声还是会安静下来。'],
]

const learnt: [character: string, daysAgo: number, kind: FactKind, value: string][] = [
  ['林小满', 3, 'likes', '什么都不抹的原味吐司'],
  ['顾砚', 2, 'likes', '旧书里别人留下的批注'],
  ['阿舟', 4, 'dislikes', '排得太满的行程'],
  ['a1700000000002', 1, 'likes', '下雨天听慢一点的钢琴曲'],
]

const archived: ArchivedMessage[] = [
  { role: 'user', content: '阳台上的薄荷叶子发黄了，还有救吗？' },
  {
    role: 'assistant',
    content: '多半有救。黄的是下面的老叶，还是顶上的新叶？盆土摸起来湿不湿？',
    thinking: '发黄可能是积水，也可能是缺光，先问清楚位置和盆土再给建议。',
  },
  { role: 'user', content: '下面的。我每天都浇水，土一直是湿的' },
  { role: 'assistant', content: '那是水太多了。先停三四天，把黄叶摘掉，等表土干了再一次浇透。' },
  { role: 'user', content: '原来是我太勤快了' },
  { role: 'assistant', content: '薄荷很皮实，少管它一点，两周后就够你泡一壶茶了。' },
]

/** The first user finds entries of each kind in the memory books, and one archive. */
export function seedMemories({ store, now }: Service, account: number, { history }: { history: boolean }) {
  if (!history) return
  for (const [type, daysAgo, content] of notes)
    store.use(memoryBooks).addNote(account, type, content, now() - daysAgo * DAY_MS)
  for (const [key, daysAgo, kind, value] of learnt) {
    const character = store.use(characters).findCharacter(account, key)
    // A character that is not found is passed over without an error. The time is multiplied by
    // 1000, which makes it microseconds, while the notes above use milliseconds.
    if (character)
      store.use(facts).add(character.id, { kind, value, at: (now() - daysAgo * DAY_MS) * 1000, due: null })
  }
  const archives = store.use(chatArchives)
  // The archive is dated 60 days back but imported three days ago. Its message count comes from
  // the array, so editing the conversation keeps the two in step.
  const id = archives.begin(account, {
    digest: 'first',
    title: '阳台上的薄荷',
    source: 'text',
    assistant_name: '',
    message_count: archived.length,
    created_at: now() - 60 * DAY_MS,
    imported_at: now() - 3 * DAY_MS,
  })
  // The page needs the id from `begin`, and `finish` comes once the page is in.
  archives.addPage(id, 0, archived)
  archives.finish(id)
}
