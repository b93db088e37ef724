import { tabStorage } from '../kit/storage.ts'

const KEY = 'mi-rel-imported-chat'

/** A chat file parsed by the service, passed on to the create wizard. */
interface ImportedChat {
  fileName: string
  parsed_text: string
  char_count: number
}

/** False when the tab has no room for it. */
export const handOverChat = (chat: ImportedChat): boolean => tabStorage.setJson(KEY, chat)

/** Returns the stored chat and removes it. */
export function takeHandedChat(): ImportedChat | undefined {
  const { fileName, parsed_text, char_count } = (tabStorage.json(KEY) ?? {}) as Partial<ImportedChat>
  tabStorage.remove(KEY)
  if (typeof parsed_text !== 'string' || !parsed_text) return undefined
  return {
    fileName: String(fileName ?? ''),
    parsed_text,
    char_count: Number(char_count) || parsed_text.length,
  }
}
