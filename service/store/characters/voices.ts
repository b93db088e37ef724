import type { PublicVoice } from '../../../contract/chat/publicVoice.ts'
import type { Store } from '../store.ts'

/** What the speech engines need to speak in a voice. */
interface VoiceSound {
  variant: string
  pitch: number
  rate: number
  desc: string
  modelVoice?: string
}

export interface NewVoice {
  id: string
  type: 'voice_design' | 'clone'
  name: string
  intro: string
  /** Missing while a clone is being made. */
  sound?: VoiceSound
  downloads?: number
}

/** Designed and cloned voices. One that is taken off the list keeps speaking for whoever knows its id. */
export function voices({ db }: Store) {
  const unfinished = 'sound is null and error is null'
  const known = db.prepare('select 1 from voice where id = ?')
  const add = db.prepare(`
    insert into voice (id, account_id, type, name, intro, sound, download_count, created_at)
    values (?, ?, ?, ?, ?, ?, ?, ?)`)
  const listed = db.prepare(`
    select id, name, intro, type, coalesce(error, '') as error, download_count, account_id is ?1 as is_mine,
      case when not is_listed then 'unlisted' when sound is not null then 'ready'
        when error is null then 'generating' else 'failed' end as status
    from voice where (is_listed and sound is not null) or account_id = ?1 order by created_at desc, rowid desc`)
  const ready = db.prepare('select name, type, sound from voice where id = ? and sound is not null')
  const pending = db.prepare(`select id from voice where ${unfinished}`)
  const finish = db.prepare(`update voice set sound = ? where id = ? and ${unfinished}`)
  const fail = db.prepare(
    `update voice set error = ? where id = ? and ${unfinished} returning account_id, name`,
  )
  const rename = db.prepare('update voice set name = ?, intro = ? where id = ? and account_id = ?')
  const unlist = db.prepare('update voice set is_listed = 0 where id = ? and account_id = ?')
  const remove = db.prepare('delete from voice where id = ? and account_id = ?')
  const countDownload = db.prepare(
    'update voice set download_count = download_count + 1 where id = ? and account_id is not ?',
  )

  return {
    add(account: number | null, { id, type, name, intro, sound, downloads = 0 }: NewVoice, now: number) {
      add.run(id, account, type, name, intro, sound ? JSON.stringify(sound) : null, downloads, now)
    },
    /** The newest first. Unfinished and unlisted voices are shown to their owner alone, who can still delete them. */
    listedFor: (account: number) =>
      listed.all(account).map((row) => ({ ...row, is_mine: row.is_mine === 1 }) as PublicVoice),
    exists: (id: string) => known.get(id) !== undefined,
    /** Undefined unless the voice can speak. */
    find(id: string) {
      const row = ready.get(id) as { name: string; type: NewVoice['type']; sound: string } | undefined
      return row && { ...row, sound: JSON.parse(row.sound) as VoiceSound }
    },
    unfinished: () => pending.all().map(({ id }) => id as string),
    finish: (id: string, sound: VoiceSound) => void finish.run(JSON.stringify(sound), id),
    /** Undefined when the clone was finished or deleted meanwhile. */
    fail: (id: string, error: string) =>
      fail.get(error, id) as { account_id: number; name: string } | undefined,
    /** False, as for the next two, when the account has no such voice. */
    rename: (account: number, { id, name, intro }: Pick<NewVoice, 'id' | 'name' | 'intro'>) =>
      rename.run(name, intro, id, account).changes > 0,
    unlist: (account: number, id: string) => unlist.run(id, account).changes > 0,
    remove: (account: number, id: string) => remove.run(id, account).changes > 0,
    /** The owner's own downloads don't count. */
    countDownload: (id: string, by: number) => void countDownload.run(id, by),
  }
}
