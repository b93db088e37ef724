/*
 * Checks that data folders from earlier schemas come through the migrations. Each test runs a
 * chosen set of migration files by hand, records their names in the `migration` table and fills
 * the tables with SQL that fits the schema at that point. It then closes the database and opens
 * the folder with `Store`, which has the remaining migrations to apply. What came through is read
 * mostly with the stores' own methods, so the tests also show that the current code understands
 * the converted rows.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { accounts } from './accounts/accounts.ts'
import { agents, savedAgent } from './characters/agents.ts'
import { bonds } from './characters/bonds.ts'
import { characterPictures } from './characters/characterPictures.ts'
import { characters } from './characters/characters.ts'
import { facts } from './chats/facts.ts'
import { messages } from './chats/messages.ts'
import { sharedMessages } from './chats/sharedMessages.ts'
import { turns } from './chats/turns.ts'
import { files } from './files.ts'
import { lives } from './life/lives.ts'
import { credits } from './money/credits.ts'
import { DatabaseSync } from './sqlite.ts'
import { Store } from './store.ts'

/**
 * Runs in this order. The list is fixed rather than read from the folder, so that a migration
 * added later is left for `Store` to apply to the old data.
 */
const firstVersion = [
  '0001-accounts',
  '0002-replies',
  '0003-diagnostics',
  '0004-settings',
  '0005-codes',
  '0006-profiles',
  '0007-agents',
  '0008-income',
  '0101-characters',
  '0201-lives',
  '0301-moments',
]

/**
 * Latin-1 writes each character as one byte, so the first stays 0x89, where UTF-8 would make two
 * bytes of it. The text behind it gives each picture different bytes, which shows whether two were
 * mixed up.
 */
const png = (text: string) => Buffer.from(`\x89PNG\r\n${text}`, 'latin1')

/** Two accounts that use the same keys, a skill that is also in the agent list, and a life of an unknown character. */
function firstVersionFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'service-'))
  const db = new DatabaseSync(join(folder, 'service.sqlite'))
  db.exec('create table migration (name text primary key) strict')
  for (const name of firstVersion) {
    db.exec(readFileSync(join(import.meta.dirname, 'migrations', `${name}.sql`), 'utf8'))
    // Recorded with its ending, as the file is named, so that `Store` can tell that it has run.
    db.prepare('insert into migration values (?)').run(`${name}.sql`)
  }
  // Both accounts own a 'lin' and an 'a1', so a migration that matched by key alone would mix up
  // their data. Picture p2 belongs to a character without a skill or agent row, and the record of
  // 'a1' has a field, `odd`, that must not get lost.
  db.exec(`
    insert into account (id, phone, credits, created_at) values (1, '13800000001', 70, 1), (2, '13800000002', 5, 1);
    insert into skill (id, account_id, slug, name, persona, memory, auto_read, read_until, created_at, updated_at)
      values (4, 1, 'lin', '林', '爱笑', '- 你喜欢雨', 1, 1000, 1, 1), (7, 2, 'lin', '别人的林', '', '', null, 0, 1, 1);
    insert into agent (account_id, id, record) values (1, 'a1', '{"id":"a1","name":"阿岚","odd":[1]}'),
      (1, 'lin', '{"id":"lin"}'), (2, 'a1', '{"id":"a1","name":"别人的"}');
    insert into chat_message values (4, 1000, 'user', '在吗', null), (7, 1000, 'user', '别人的话', null);
    insert into chat_turn values (4, 'cv-1', 1000, 2, 0, null);
    insert into chat_fact values (4, 1000, 'likes', '雨', null);
    insert into picture values ('p1', 1, 'a1', 'portrait', '{"性别":"女"}', 1), ('p2', 2, 'gone', 'generated', null, 1);
    insert into life values (1, 'on-device', '{"name":"远"}', 1, 0, '2026-12-25');
    insert into bond values (1, 'a1', 12, 15), (2, 'a1', 3, 3);
    insert into bond_step values (1, 'a1', 9, 12), (2, 'a1', 8, 3);`)
  // Closed before the folder is handed on, so that `Store` opens the file with no other connection
  // on it.
  db.close()
  const pictures = join(folder, 'files', 'pictures')
  mkdirSync(pictures, { recursive: true })
  // The picture table has rows for p1 and p2 only; user-1 can be assigned to its account by
  // nothing but its name.
  for (const name of ['p1', 'p2', 'user-1']) writeFileSync(join(pictures, name), png(name))
  return folder
}

test('a private chat from before its devices shared it keeps its replies, without greetings twice or talk beside songs', () => {
  const folder = mkdtempSync(join(tmpdir(), 'service-'))
  const db = new DatabaseSync(join(folder, 'service.sqlite'))
  db.exec('create table migration (name text primary key) strict')
  const migrations = join(import.meta.dirname, 'migrations')
  for (const name of readdirSync(migrations).sort()) {
    // Compares names as text, which works because the numbers all have four digits:
    // '0301-moments.sql' sorts before '1801' and runs, while anything that starts with 1801 or
    // higher is left for `Store`.
    if (!name.endsWith('.sql') || name >= '1801') continue
    db.exec(readFileSync(join(migrations, name), 'utf8'))
    db.prepare('insert into migration values (?)').run(name)
  }
  // The same greeting stands at 1000 and, as imported, at 2000. Two turns of two messages follow,
  // at 3000 and 4000, whose client ids differ in their prefix, pc- and mp-.
  db.exec(`
    insert into account (id, created_at) values (1, 1);
    insert into character (id, account_id, key, created_at, updated_at) values (4, 1, 'a1', 1, 1);
    insert into agent values (4, '{"id":"a1"}');
    insert into chat_message (character_id, at, role, content, is_imported) values
      (4, 1000, 'assistant', '来啦', 0), (4, 2000, 'assistant', '来啦', 1), (4, 3000, 'user', '在吗', 0),
      (4, 3001, 'assistant', '在呢', 0), (4, 4000, 'user', '好听吗', 0), (4, 4001, 'assistant', '好听', 0);
    insert into chat_turn values (4, 'pc-1', 3000, 2, 0, '{}'), (4, 'mp-1', 4000, 2, 0, '{}');`)
  db.close()
  // Opening the folder applies the migrations that aren't recorded yet, which is the step under
  // test.
  const store = new Store(folder)
  onTestFinished(() => {
    store.close()
    rmSync(folder, { recursive: true })
  })
  const kept = [...store.use(sharedMessages).pages(4)].flat()
  // Of the two greetings the imported one at 2000 remains. The pc- turn keeps its question and its
  // reply, and the mp- turn is gone with both of its messages.
  expect(kept.map(({ id, content }) => [id, content])).toEqual([
    [2000, '来啦'],
    [3000, '在吗'],
    [3001, '在呢'],
  ])
})

test('a data folder of the first version keeps all it holds', () => {
  const folder = firstVersionFolder()
  const store = new Store(folder)
  onTestFinished(() => {
    store.close()
    rmSync(folder, { recursive: true })
  })

  expect(store.use(accounts).byPhone('13800000001')?.id).toBe(1)
  expect(store.use(credits).balance(1)).toBe(70)
  // The skill and the agent entry 'lin' have become one character, so the list has two entries,
  // not three. It keeps the skill's id 4, under which its messages, turns and facts are looked up
  // below.
  expect(store.use(characters).list(1)).toMatchObject([
    {
      id: 4,
      kind: 'skill',
      name: '林',
      persona: '爱笑',
      memory: '- 你喜欢雨',
      autoRead: true,
      readUntil: 1000,
    },
    { kind: 'agent', key: 'a1', name: '阿岚' },
  ])
  // The saved records come back as they were, with the unknown field and without a name made up
  // for 'lin'.
  expect(store.use(agents).rows(1).map(savedAgent)).toEqual([
    { id: 'a1', name: '阿岚', odd: [1] },
    { id: 'lin' },
  ])
  // The same key under the other account still leads to that account's own character.
  expect(store.use(characters).findCharacter(2, 'a1')?.name).toBe('别人的')
  expect(store.use(messages).latest(4, 10)).toMatchObject([{ content: '在吗' }])
  expect(store.use(turns).open(4)).toMatchObject([{ client_msg_id: 'cv-1' }])
  expect(store.use(facts).of(4)).toMatchObject([{ value: '雨' }])
  // This key had neither a skill nor an agent row, yet its life has to stay reachable by account
  // and key.
  expect(store.use(lives).find(1, 'on-device')?.state).toBe('{"name":"远"}')
  expect(store.use(bonds).of(1, 'a1')).toEqual({ affinity: 12, highest: 15 })
  expect(store.use(bonds).history(1, 'a1')).toEqual([{ ts: 9, affinity: 12 }])

  const pictures = store.use(characterPictures)
  expect(pictures.read(1, 'a1', 'portrait')).toMatchObject({ bytes: png('p1'), seen: { 性别: '女' } })
  // The owner of this picture had no row either, and the picture is still listed under its key.
  expect(pictures.names(2, 'gone', 'generated')).toEqual(['p2.png'])
  expect(store.use(files).read(1, 'user-1')).toMatchObject({ purpose: 'user-avatar', bytes: png('user-1') })
  // The pictures have moved to where `files` keeps them, and the old folder must not stay behind.
  expect(existsSync(join(store.files, 'pictures'))).toBe(false)

  // The rebuilt tables still hang together
  store.use(accounts).remove(1)
  // Removing account 1 has to take its messages along through the character they belong to, and
  // leave the message of account 2 alone.
  expect(store.db.prepare('select content from chat_message').all()).toEqual([{ content: '别人的话' }])
})
