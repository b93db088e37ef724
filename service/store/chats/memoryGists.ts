import type { Store } from '../store.ts'

export interface MemoryGist {
  content: string
  /** The digests of the lines that it stands for. */
  covered: Set<string>
}

/** Old memories in fewer words. The memories themselves stay as they are. */
export function memoryGists(store: Store) {
  const find = store.db.prepare('select content, covered from memory_gist where character_id = ?')
  const write = store.db.prepare('insert or replace into memory_gist values (?, ?, ?)')
  const drop = store.db.prepare('delete from memory_gist where character_id = ?')
  const dropWith = store.db.prepare(`
    delete from memory_gist where character_id in (select id from character where account_id = ?)
      and instr(covered, ?)`)
  return {
    of(character: number): MemoryGist | undefined {
      const row = find.get(character)
      return row && { content: String(row.content), covered: new Set(String(row.covered).split(' ')) }
    },
    write: (character: number, { content, covered }: MemoryGist) =>
      void write.run(character, content, [...covered].join(' ')),
    drop: (character: number) => void drop.run(character),
    /** What is deleted mustn't live on in other words. */
    dropWith: (account: number, digest: string) => void dropWith.run(account, digest),
  }
}
