import { setImmediate as nextTurn } from 'node:timers/promises'
import type { StoredCharacter } from '../../store/characters/characters.ts'
import { messages } from '../../store/chats/messages.ts'
import { localTime } from '../../store/localTime.ts'
import type { Store } from '../../store/store.ts'
import { previewOf } from '../../writer/markup.ts'

const PAGE = 1000

const dateOf = (at: number) => localTime(at / 1000).slice(0, 16)

/** The whole conversation, to keep and to read. Other requests are answered between its pages. */
export async function conversationAsText(store: Store, { id, name: who }: StoredCharacter, now: number) {
  const history = store.use(messages)
  const lines = [`与${who}的聊天记录`, `导出于 ${dateOf(now * 1000)}`, '']
  let page = history.after(id, 0, PAGE)
  while (page.length) {
    for (const { at, role, content, more } of page) {
      const words = content.includes('](') || !content.trim() ? previewOf(content, more) : content
      lines.push(`[${dateOf(at)}] ${role === 'user' ? '我' : who}：${words}`)
    }
    await nextTurn()
    page = history.after(id, page.at(-1)?.at ?? 0, PAGE)
  }
  return { name: `与${who}的聊天记录.txt`, text: `${lines.join('\n')}\n` }
}
