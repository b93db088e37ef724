/*
 * Yields a conversation as plain text in pieces: a heading, then one piece for each page of up to
 * 200 messages, where the place of a page's last message is the start of the next query.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { StoredCharacter } from '../../store/characters/characters.ts'
import { messages } from '../../store/chats/messages.ts'
import { localTime } from '../../store/localTime.ts'
import type { Store } from '../../store/store.ts'
import { previewOf } from '../../writer/markup.ts'

const PAGE = 200

/**
 * Places count microseconds and localTime gets milliseconds, hence the division here and the
 * factor of 1000 in the heading.
 */
const dateOf = (at: number) => localTime(at / 1000).slice(0, 16)

/** The whole conversation, to keep and to read. Other requests are answered between its pages. */
export async function* conversationAsText(store: Store, { id, name: who }: StoredCharacter, now: number) {
  const history = store.use(messages)
  yield `与${who}的聊天记录\n导出于 ${dateOf(now * 1000)}\n\n`
  let page = history.after(id, 0, PAGE)
  while (page.length) {
    const lines = page.map(({ at, role, content, more }) => {
      // Blank content and content with a markdown link or picture become a preview; other words
      // are kept whole.
      const words = content.includes('](') || !content.trim() ? previewOf(content, more) : content
      return `[${dateOf(at)}] ${role === 'user' ? '我' : who}：${words}\n`
    })
    yield lines.join('')
    await nextTurn()
    page = history.after(id, page.at(-1)?.at ?? 0, PAGE)
  }
}
