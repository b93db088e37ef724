import type { Store } from '../store.ts'

export interface MomentTask {
  id: number
  character_id: number
  kind: 'post' | 'picture' | 'react' | 'answer' | 'visit'
  post_id: number | null
  comment_id: number | null
  due_at: number
}

/** What characters still have to do in the feed, kept so that a restart neither repeats nor loses it. */
export function momentTasks({ db }: Store) {
  const add = db.prepare(
    'insert into moment_task (character_id, kind, due_at, post_id, comment_id) values (?, ?, ?, ?, ?)',
  )
  const due = db.prepare('select * from moment_task where due_at <= ? order by due_at, id')
  const remove = db.prepare('delete from moment_task where id = ?')
  return {
    add: (character: number, kind: MomentTask['kind'], dueAt: number, post?: number, comment?: number) =>
      void add.run(character, kind, Math.floor(dueAt), post ?? null, comment ?? null),
    due: (now: number) => due.all(now) as unknown as MomentTask[],
    /** False when it is gone already, which it also is with its post or its character. */
    close: (id: number) => remove.run(id).changes > 0,
  }
}
