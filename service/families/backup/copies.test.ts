// A data folder and its copies, on which an account goes on apart.
import { randomBytes } from 'node:crypto'
import { expect, test, vi } from 'vitest'
import { DEVICE_KEY, otherSnapshots } from '../../../contract/account/backup.ts'
import type { PlazaRoleData } from '../../../contract/characters/plaza.ts'
import type { CopiedMessage } from '../../../contract/chat/privateChat.ts'
import { contextTiers } from '../../store/accounts/contextTiers.ts'
import { agents } from '../../store/characters/agents.ts'
import { type Listing, plazaRoles } from '../../store/characters/plazaRoles.ts'
import { skills } from '../../store/characters/skills.ts'
import { messages } from '../../store/chats/messages.ts'
import { proactiveSwitches } from '../../store/chats/proactiveSwitches.ts'
import { type DeviceNews, sharedMessages } from '../../store/chats/sharedMessages.ts'
import { stampOf } from '../../store/chats/stamps.ts'
import { lives } from '../../store/life/lives.ts'
import { momentSwitches } from '../../store/life/momentSwitches.ts'
import { localDay } from '../../store/localTime.ts'
import { credits } from '../../store/money/credits.ts'
import { stories } from '../../store/stories/stories.ts'
import { faultsInRandomRun } from './randomRun.ts'
import { cloudFolder, copyOf, type Phone, password, phone } from './testPhone.ts'

vi.setConfig({ testTimeout: 120_000 })

/**
 * Writes to the store directly, without a request, and returns the id of the new character.
 */
const meet = ({ store, account, now }: Phone, name: string) =>
  store.use(skills).add(account, name, { name }, now())
/**
 * Adds credits without a payment order, so a test that needs an order inserts the row itself.
 */
const buy = ({ store, account, service }: Phone, amount: number) =>
  store.use(credits).give(account, amount, { category: 'topup', note: '充值' }, service.now())

// The copy is taken after the first backup, and then both folders go on and save once more. The
// restore must join the two histories: purchases, membership and chats of the original with the
// chats of the copy.
test('an owner who falls back on a copy of the folder gets all back', async () => {
  const used = phone()
  buy(used, 100)
  await used.save()
  const copy = copyOf(used)

  meet(used, '阿岚')
  used.say('阿岚', '只对阿岚说的')
  buy(used, 1000)
  used.store.db.exec(`insert into payment_order values ('o1', ${used.account}, 100, 1000, 'paid', 1, 1)`)
  // Membership makes the next save free. So of the three backups only the first one and that of
  // the copy are paid for.
  await used.call('/api/backup/plan/upgrade', {})
  await used.save()

  meet(copy, '老莫')
  copy.say('老莫', '只对老莫说的')
  await copy.save()
  const backups = (await copy.call('/api/backup/cloud-list')).items as { key: string }[]
  expect(backups).toHaveLength(3)
  // The second round must change nothing: credits, orders and messages that have already arrived
  // must not be added again.
  for (const _ of [1, 2]) {
    // The list starts with the newest, the copy's own backup, so index 1 is the last one of the
    // original folder.
    const { key } = backups[1] ?? {}
    expect(await copy.call('/api/backup/cloud-restore', { password, key })).toMatchObject({ success: true })
    expect([copy.said('阿岚'), copy.said('老莫')]).toEqual([['只对阿岚说的'], ['只对老莫说的']])
    expect(copy.all('select order_no from payment_order')).toEqual([{ order_no: 'o1' }])
    expect(await copy.call('/api/backup/plan')).toMatchObject({ plan: 'member' })
    // 500 to begin with, 1100 bought, 50 for the membership and 10 for each of two backups
    expect(copy.balance()).toBe(1530)
  }
})

test('a backup made after a reset, or by an empty browser, hides nothing of the fuller one before', async () => {
  const user = phone()
  meet(user, '阿岚')
  // Random digits hardly compress, which makes this backup much larger than the one after the
  // reset. A backup more than twice the size of the newest is restored along with it.
  for (let count = 0; count < 300; count++) user.say('阿岚', `${Math.random()}`)
  const groups = { wx_zq_groups: '[{"id":"g1","name":"周末一起去看海的人"}]' }
  await user.save(groups)
  await user.call('/api/user/reset', undefined, { method: 'DELETE' })
  meet(user, '老莫')
  // As JSON this snapshot has 19 characters and the one before has 59. Since 2 * 19 is less than
  // 59, the browser counts as nearly empty and the groups of the last backup are kept beside the
  // new setting.
  await user.save({ rerev_sound: '1' })
  // A device with a folder of its own that shares only the cloud with the first.
  const fresh = phone(user.settings.backupFolder)
  expect((await fresh.restore()).localstorage).toEqual({ ...groups, rerev_sound: '1' })
  expect([fresh.said('阿岚').length, fresh.character('老莫')?.name]).toEqual([300, '老莫'])
})

// The older backup is by far the fuller one, so a plain restore brings it along for its size. The
// deletion must still hold there, and give way only when that backup is asked for by its key.
test('a character that was deleted by itself comes back only with the backup that is chosen for it', async () => {
  const user = phone()
  meet(user, '小路')
  for (let count = 0; count < 300; count++) user.say('小路', randomBytes(1000).toString('hex')) // Most of the backup
  await user.save()
  await user.call('/api/skills/小路', undefined, { method: 'DELETE' })
  await user.save()
  await user.restore()
  expect(user.character('小路')).toBeUndefined()
  // Skips the newest backup, made after the deletion, and takes the key of the one before it.
  const [, { key } = {}] = (await user.call('/api/backup/cloud-list')).items as { key: string }[]
  await user.call('/api/backup/cloud-restore', { password, key })
  expect(user.said('小路')).toHaveLength(300)
})

// The second device has restored the first one's backup and deleted a character from it, but has
// never seen the third device. Its backup is the newest, so a fresh device must get the third
// one's chats besides, yet not the character that the second has deleted.
test('the newest backup brings the chats of devices that it does not know of, and nothing deleted on the way here', async () => {
  const cloud = cloudFolder()
  const [first, second, third, fresh] = [phone(cloud), phone(cloud), phone(cloud, 1), phone(cloud)]
  meet(first, '小路')
  meet(first, '阿岚')
  first.say('阿岚', '第一台')
  await first.save()
  await second.restore()
  await second.call('/api/skills/小路', undefined, { method: 'DELETE' })
  meet(third, '老莫')
  third.say('老莫', '第三台')
  await third.save()
  // The second device has to save last. Otherwise the newest backup would be the third one's, and
  // the test would not show what is brought along.
  await second.save()
  // Restoring again must neither double the messages nor bring back the deleted character.
  for (const _ of [1, 2]) {
    await fresh.restore()
    expect([fresh.said('阿岚'), fresh.said('老莫'), fresh.character('小路')]).toEqual([
      ['第一台'],
      ['第三台'],
      undefined,
    ])
  }
})

test('the newest backup brings the latest group chats of every device', async () => {
  const user = phone()
  // One phone plays all four devices: only the name under DEVICE_KEY in the snapshot tells them
  // apart.
  const backUp = (device: string, wx_zq_groups: string) =>
    user.save({ [DEVICE_KEY]: device, wx_zq_groups, rerev_private_chat_a: '[]' })
  await backUp('phone', 'first')
  await backUp('tablet', 'second')
  await backUp('phone', 'third')
  await backUp('laptop', 'fourth')
  const { localstorage } = await user.restore()
  expect(localstorage).toMatchObject({ wx_zq_groups: 'fourth' })
  // The others follow from newest to oldest, each with its latest snapshot only, so 'third' has
  // replaced 'first'. The private chat is gone from them, since the service holds those chats
  // itself.
  expect(otherSnapshots(localstorage)).toEqual([
    { [DEVICE_KEY]: 'phone', wx_zq_groups: 'third' },
    { [DEVICE_KEY]: 'tablet', wx_zq_groups: 'second' },
  ])
})

// Restoring a backup and importing an exported file must treat a returning character alike: its
// paid services don't start again by themselves, but the day already paid for is remembered.
test.each(['restored', 'imported'])(
  'a deleted character is %s with its services paused, and no day is paid twice',
  async (way) => {
    const user = phone()
    const { store, account, now } = user
    const today = localDay(now())
    const id = meet(user, '小路') ?? 0
    // Takes a life that the new account already has as the pattern, and stores it under the
    // character's key as a paid one that is settled up to today.
    const [other = ''] = store.use(lives).running(account)
    const life = store.use(lives).find(account, other)
    if (!life) throw new Error('no life')
    store.use(lives).save(account, { ...life, key: '小路', is_free: 0, lived_until: today })
    store.use(momentSwitches).change(id, { is_enabled: 1, paid_day: today })
    store.use(proactiveSwitches).change(id, { is_enabled: 1, paid_day: today })
    for (const key of ['小路', '顾砚']) store.use(contextTiers).choose(account, key, 'pro' as const)
    await user.save()
    // Exported while the character still exists, so that the file holds the same state as the
    // backup.
    const file = await user.exported()

    await user.call('/api/skills/小路', undefined, { method: 'DELETE' })
    // The tier of a character that stays is switched off as well. Neither way back may switch it
    // on again, which is why no tier at all is expected at the end.
    store.use(contextTiers).choose(account, '顾砚', null)
    if (way === 'restored') await user.restore()
    else await user.importing(file)
    // The id is looked up anew, as the character was deleted in between.
    const back = user.idOf('小路')
    expect(store.use(lives).find(account, '小路')).toMatchObject({ is_paused: 1, lived_until: today })
    expect(store.use(momentSwitches).of(back)).toMatchObject({ paused_by: 'user', paid_day: today })
    expect(store.use(proactiveSwitches).of(back)).toMatchObject({ is_enabled: 0, paid_day: today })
    expect(user.all('select tier from character_tier')).toEqual([])
  },
)

test('a restore brings back a cleared private chat, but no message that was removed from one', async () => {
  const user = phone()
  const { store, account, now } = user
  const [agent] = store.use(agents).rows(account)
  if (!agent) throw new Error('no agent')
  const shared = store.use(sharedMessages)
  // Leaves out what the chat held before the test. The messages below are dated at least a second
  // later.
  const since = now() * 1000
  const said = () =>
    shared
      .pages(agent.id, since)
      .next()
      .value?.map(({ content }: CopiedMessage) => content)
  const ids = ['一', '二', '三'].map((text, place) =>
    store.use(messages).add(agent.id, 'user', text, {}, now() + 1000 + place),
  )
  await user.save()
  // Reports news as a device would. The iterable that take returns is run through to its end, and
  // its content is not needed.
  const take = (news: Partial<DeviceNews>) =>
    Array.from(shared.take(agent.id, { messages: [], removed: [], ...news }))
  // Two messages are removed one by one while the backup still holds all three, so the restore may
  // bring back only the third.
  take({ removed: ids.slice(0, 2) })
  await user.restore()
  expect(said()).toEqual(['三'])
  // Now the whole chat is cleared, up to and including the third message. Unlike a single removal,
  // this can be undone by a restore, and then the first two return as well.
  take({ cleared: ids[2] })
  // Only the id of the second text, '五', is kept. It is removed after the save and must stay away,
  // while '四' returns.
  const [, taken] = ['四', '五'].map((text, place) =>
    store.use(messages).add(agent.id, 'user', text, {}, now() + 5000 + place),
  )
  await user.save()
  take({ removed: [taken ?? 0] })
  const backups = (await user.call('/api/backup/cloud-list')).items as { key: string }[]
  // Goes through the backups from newest to oldest, twice, since neither the order nor a
  // repetition may bring back the removed message.
  for (const { key } of [...backups, ...backups])
    await user.call('/api/backup/cloud-restore', { password, key })
  expect(said()).toEqual(['一', '二', '三', '四'])
})

test('a private chat that was cleared comes back whole, also when an older backup is restored before the newer one', async () => {
  const user = phone()
  const { store, account, now } = user
  const [agent] = store.use(agents).rows(account)
  if (!agent) throw new Error('no agent')
  const since = now() + 1000
  const say = (text: string, place: number) =>
    store.use(messages).add(agent.id, 'user', text, {}, since + place)
  say('一', 1)
  await user.save()
  // The first backup holds only '一' and the second holds both. Clearing up to this id empties the
  // chat of the two.
  const cleared = say('二', 2)
  await user.save()
  Array.from(store.use(sharedMessages).take(agent.id, { messages: [], removed: [], cleared }))
  const backups = (await user.call('/api/backup/cloud-list')).items as { key: string }[]
  // Oldest first: once the older backup has brought back its part of the cleared chat, the newer
  // one must still be able to add '二'.
  for (const { key } of backups.toReversed()) await user.call('/api/backup/cloud-restore', { password, key })
  const said = store.use(messages).latest(agent.id, 2)
  expect(said.map(({ content }) => content)).toEqual(['一', '二'])
})

test('memories that were cleared come back with the backup that is chosen for them, and only with that', async () => {
  const user = phone()
  const [agent] = user.store.use(agents).rows(user.account)
  if (!agent) throw new Error('no agent')
  user.remember(agent.key, '- 记得我怕黑')
  // Memories lie in three places: the character's own text, the user's notes and the facts from
  // chats. All three must be cleared and must return together.
  const memories = () => [
    user.character(agent.key)?.memory,
    user.all('select content from user_note').length,
    user.all('select value from chat_fact').length,
  ]
  const all = memories()
  await user.save()
  for (const { id } of (await user.call('/api/user-memories')).items as { id: string }[])
    await user.call(`/api/user-memories/${id}`, undefined, { method: 'DELETE' })
  await user.call(`/api/agent/memory?agentId=${agent.key}`, undefined, { method: 'DELETE' })
  // A plain restore of the only backup there is. It still holds the memories, but they were
  // cleared here since.
  await user.restore()
  expect(memories()).toEqual(['', 0, 0])
  const [{ date } = { date: '' }] = (await user.call('/api/backup/cloud-list')).items as { date: string }[]
  // The same backup as before, but named by its date, which makes it a chosen one. That alone
  // brings the memories back.
  await user.call('/api/backup/cloud-restore', { password, date })
  expect(memories()).toEqual(all)
})

test('a restore brings back no message that was deleted since, and nothing that the user has had forgotten', async () => {
  const user = phone()
  const chat = '/api/chat/林小满'
  const notes = '/api/user-memories'
  for (const message of ['我喜欢吃酸汤鱼', '我不喜欢坐飞机']) await user.call(`${chat}/send`, { message })
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now()) // Two notes of one millisecond are two
  for (const content of ['小时候在渡口边长大', '在学着给自己剪头发']) await user.call(notes, { content })
  clock.mockRestore()
  const memories = async ({ call }: Phone) => (await call(notes)).items as { id: string; content: string }[]
  /** Which of these matters stand in the chat and among the memories. */
  const known = async (side: Phone) => {
    const said = side.all("select content from chat_message where role = 'user'")
    const texts = [...said, ...(await memories(side))].map(({ content }) => String(content))
    // Reduces each text to the matter it mentions, so a chat message and the memory drawn from it
    // count as the same word twice. Texts without any of the four are dropped.
    return texts.flatMap((text) => /酸汤鱼|飞机|渡口|剪头发/.exec(text)?.[0] ?? []).sort()
  }
  const all = await known(user)
  // The fish and the plane each stand in a message and in a memory, while the two notes exist only
  // as memories.
  expect(all).toEqual(['剪头发', '渡口', '酸汤鱼', '酸汤鱼', '飞机', '飞机'])
  await user.save()

  const [fish] = user.all("select at from chat_message where content = '我喜欢吃酸汤鱼'")
  // Deleting the message also takes the memory drawn from it, so both mentions of the fish are
  // missing after the restore.
  await user.call(`${chat}/delete`, { ts: stampOf(Number(fish?.at)), role: 'user' })
  const ferry = (await memories(user)).find(({ content }) => content.includes('渡口'))
  await user.call(`${notes}/${ferry?.id}`, undefined, { method: 'DELETE' })
  await user.restore()
  expect(await known(user)).toEqual(['剪头发', '飞机', '飞机'])

  // This device knows of no deletion, as the backup was made before them, so it gets everything.
  const fresh = phone(user.settings.backupFolder)
  await fresh.restore()
  expect(await known(fresh)).toEqual(all)
})

test('a deleted character comes back with all that it knew beside what was forgotten before the backup', async () => {
  const user = phone()
  const chat = '/api/chat/林小满'
  // Both messages name the same dish. When one is deleted, the fact still rests on the other and
  // is counted once.
  for (const message of ['我喜欢吃酸汤鱼', '昨天那家酸汤鱼太咸了'])
    await user.call(`${chat}/send`, { message })
  const [salty] = user.all("select at from chat_message where content like '昨天%'")
  await user.call(`${chat}/delete`, { ts: stampOf(Number(salty?.at)), role: 'user' })
  const known = () => user.all("select value from chat_fact where value = '酸汤鱼'").length
  expect(known()).toBe(1)
  await user.save()
  // The character takes its facts with it. The restore must bring the fact back, although one
  // message that named it was deleted before the backup.
  await user.call('/api/skills/林小满', undefined, { method: 'DELETE' })
  expect(known()).toBe(0)
  await user.restore()
  expect(known()).toBe(1)
})

test('of two branches of a story the later one stays, whole', async () => {
  const user = phone()
  const { store, account, service } = user
  const tales = store.use(stories)
  const { id } = (await user.call('/api/story/create', { preset_id: 'ferry' })).story as { id: string }
  const book = tales.find(account, id)
  if (!book) throw new Error('no story')
  const begun = tales.turns(id).length
  // Counted up by hand, so that each save of the story is later than the one before, even within
  // one millisecond. The time decides which branch stays.
  let later = service.now()
  const play = (text: string) => {
    tales.append(id, [{ role: 'user', name: '我', text, inner: '' }])
    tales.addCheckpoint(id, { play: book.play, names: [], message: text, spent: [] })
    tales.save(account, book, ++later)
  }
  const told = (side: Phone) =>
    side.store
      .use(stories)
      .turns(id, begun)
      .map(({ text }) => text)
  for (const text of ['一', '二', '三']) play(text)
  await user.save()
  const other = copyOf(user)
  // Keeps the beginning and the first turn played, '一'. The next turn then starts a branch that
  // parts from the saved one, which goes on with '二' and '三'.
  tales.cut(id, begun + 1)
  play('另一条路')
  // The backup holds the earlier branch, which must neither replace the later one nor add its
  // turns to it.
  await user.restore()
  expect(told(user)).toEqual(['一', '另一条路'])
  await user.save()
  await other.restore()
  // The copy had three turns and now has two: it takes over the later branch as a whole, along
  // with its checkpoints.
  expect(told(other)).toEqual(['一', '另一条路'])
  expect(other.store.use(stories).checkpoints(id).at(-1)?.message).toBe('另一条路')
})

// A run returns the faults it has found, so a failing test lists them.
test.each([1, 2, 5])(
  'whatever happens on copies and other devices, nothing is lost or confused (run %i)',
  async (seed) => expect(await faultsInRandomRun(seed, 40)).toEqual([]),
)

test('what the user has taken off the public shelves stays off them after a restore, on any device', async () => {
  const cloud = cloudFolder()
  const author = phone(cloud)
  const other = phone(cloud)
  const publicId = 'rolethatstayed'
  // Counts roles, stories and voices that still belong to an account. A voice must also be listed
  // to count.
  const shelves = ({ all }: Phone) => [
    all('select id from plaza_role where account_id is not null').length,
    all('select id from story_upload where account_id is not null').length,
    all('select id from voice where account_id is not null and is_listed').length,
  ]
  const content = '巷口有一盏纸灯。'.repeat(60)
  await author.call('/api/story/plaza/upload', { kind: 'original', title: '纸灯', content })
  const { id: voice } = await author.call('/api/mimo-tts/voice-design/publish', {
    name: '小纸',
    desc: '温柔',
  })
  // Goes into the store directly as an approved role, so the test needs no review.
  author.store.use(plazaRoles).save({
    publicId,
    account: author.account,
    author: String(author.account),
    listing: { name: '阿岚', tags: [], creator_name: '' } as unknown as Listing,
    data: { name: '阿岚' } as PlazaRoleData,
    review: { status: 'approved', reason: '' },
    createdAt: author.now(),
  })
  await author.save()
  await other.restore()
  expect([shelves(author), shelves(other)]).toEqual([
    [1, 1, 1],
    [1, 1, 1],
  ])

  // The role and the voice are taken down one by one, and the story goes with the reset of the
  // account.
  await other.call(`/api/server/plaza/delete/${publicId}`, {})
  await other.call(`/api/mimo-tts/voices/${String(voice)}`, undefined, { method: 'DELETE' })
  await other.call('/api/user/reset', undefined, { method: 'DELETE' })
  // The author's device knows nothing of this and saves once more, so the newest backup again has
  // everything on the shelves. The restore on the other device must not follow it.
  await author.save()
  await other.restore()
  expect(shelves(other)).toEqual([0, 0, 0])
  await other.save()
  // The removal has to travel in the other device's backup, since a fresh device has no memory of
  // it and older backups in the same cloud still hold the three works.
  const fresh = phone(cloud)
  await fresh.restore()
  expect(shelves(fresh)).toEqual([0, 0, 0])
  // The device on which they still stand goes on
  expect(shelves(author)).toEqual([1, 1, 1])
})
