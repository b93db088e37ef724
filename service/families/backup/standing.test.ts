/*
 * Plays out what happens to a person's credits, cards and other account rows when several devices
 * save to one cloud folder and restore from it. `devices` gives the phones a common folder, key
 * and clock, and wraps the actions that the tests combine. The table test reads short stories of
 * such actions, carries them out in order and compares the balances and ledgers that they leave.
 * The tests after it look at chat cards, at a new device that receives rows made up from the
 * schema, and at a backup whose standing files were removed.
 */
import { expect, test, vi } from 'vitest'
import { newcomerGift } from '../../../contract/money/credits.ts'
import { cardBag } from '../../money/cardBag.ts'
import { backupCloud } from '../../outside/backupCloud.ts'
import { objectStorage } from '../../outside/storage.ts'
import { seedActivities } from '../../seeds/activities/activities.ts'
import { appSettings } from '../../store/accounts/appSettings.ts'
import { activityClaims } from '../../store/activities/activityClaims.ts'
import { balanceTables, standingTables } from '../../store/archive/standing/standingRules.ts'
import { files } from '../../store/files.ts'
import { localDay } from '../../store/localTime.ts'
import { chatCards } from '../../store/money/chatCards.ts'
import { checkins } from '../../store/money/checkins.ts'
import { credits } from '../../store/money/credits.ts'
import { NEWCOMER_NOTE } from '../../store/money/gifts.ts'
import { starWallets } from '../../store/money/starWallets.ts'
import { schema } from '../../store/schema.ts'
import { DAY_MS } from '../../time.ts'
import { listBackups, restoreBackup, saveBackup } from './cloudBackups.ts'
import { newBackupKey } from './keyring.ts'
import { cloudFolder, type Phone, phone } from './testPhone.ts'

vi.setConfig({ testTimeout: 60_000 })

/** One person's devices, on one clock. They skip the password, which takes its time, and the backup's price. */
function devices() {
  const folder = cloudFolder()
  const key = newBackupKey()
  // A second ahead of the real clock, by which a phone opens its account before its own clock is
  // replaced.
  const clock = { now: Date.now() + 1000 }
  // Counts up at each reading, so no two readings are the same and the order of events is certain.
  const now = () => ++clock.now

  function device(neighbours = 0) {
    const made = phone(folder, neighbours)
    const { service, store, account } = made
    service.now = now
    const cloud = backupCloud(service, account)
    const money = store.use(credits)
    return {
      ...made,
      save: () => saveBackup(service, account, cloud, key, {}),
      /** `age` 0 is the newest backup. */
      async restore(age = 0) {
        // An `age` beyond the oldest backup gives undefined, and nothing is restored.
        const backup = (await listBackups(cloud))[age]
        return backup && restoreBackup(service, account, cloud, key, backup.key)
      },
      buy: (amount: number) => money.give(account, amount, { category: 'topup', note: '充值' }, now()),
      spend: (amount: number) => money.charge(account, amount, { category: 'chat', note: '主聊' }, now()),
      reward: (amount: number, note: string) =>
        money.give(account, amount, { category: 'other', note }, now()),
      reset: () => made.call('/api/user/reset', undefined, { method: 'DELETE' }),
      leave: () => made.call('/api/user/delete-account', { confirm: true }),
    }
  }
  return { device, now, nextDay: () => Object.assign(clock, { now: clock.now + DAY_MS }) }
}

type Device = ReturnType<ReturnType<typeof devices>['device']>

// Each case starts with a device A that has bought 1000 credits on top of its 500, and has backed up
test.each([
  ['a new device gets the balance in place of its starter gift', 'B restore', { B: 1500 }],
  ['what was bought and spent there meanwhile counts', 'B buy 60, B spend 25, B restore', { B: 1535 }],
  ['a second restore adds nothing', 'B restore, B spend 400, B restore', { B: 1100 }],
  ['nor does one after a reset', 'B restore, B spend 400, B reset, B restore', { B: 1100 }],
  ['the own backup brings nothing back', 'A spend 400, A restore, A reset, A restore', { A: 1100 }],
  ['an older date brings the newest balance', 'day, A spend 900, A save, B restore 1, B restore', { B: 600 }],
  [
    'a later backup brings only what has changed',
    'B restore, A buy 70, A spend 20, A save, B restore',
    { B: 1550 },
  ],
  [
    'going back to the first device takes the spending along',
    'B restore, B spend 400, B save, A restore, A save, B restore, A restore 1',
    { A: 1100, B: 1100 },
  ],
  [
    'a third device counts each of the others once',
    'B restore, B buy 60, B save, A spend 10, A save, C restore',
    { C: 1550 },
  ],
  [
    'an empty device that backs up first hides nothing',
    'B save, C restore, B restore, A restore',
    { A: 1500, B: 1500, C: 1500 },
  ],
  [
    'spending on both sides ends at 0',
    'B restore, A spend 1500, A save, B spend 1000, B restore, B save, A restore',
    { A: 0, B: 0 },
  ],
  [
    'a reward of the same day counts once',
    'A reward 30, A save, B reward 30, B restore, B save, A restore',
    { A: 1530, B: 1530 },
  ],
  ['that of another day counts', 'A reward 30, A save, day, B reward 30, B restore', { B: 1560 }],
  ['a new device is no newcomer again', 'A newcomer 7, A save, B newcomer 2, B restore', { B: 1850 }],
  ['deleting the account ends its balance', 'B restore, B leave, C restore', { C: 500 }],
  [
    'registering again mints nothing for the old device',
    'B leave, C save, A restore, C leave, D save, A restore',
    { A: 1500 },
  ],
])('%s', async (_, story, expected) => {
  // A restore replaces B's own 500 by A's 1500; with 60 bought and 25 spent on B beforehand it
  // ends at 1535. When A spends 1500 and B 1000 of the same 1500, the sum would be -1000, and both
  // end at 0. The newcomer story ends at 1850, which is 1500 and A's seven gifts of 50; B's two
  // add nothing.
  const { device, nextDay } = devices()
  const named = new Map<string, Device>()
  for (const step of `A buy 1000, A save, ${story}`.split(', ')) {
    // `B restore 1` takes the backup before the newest and `B restore` the newest, as the amount
    // falls back to 0. For `buy` and `spend` the amount is in credits.
    const [name = '', action = '', amount = '0'] = step.split(' ')
    if (name === 'day') {
      nextDay()
      continue
    }
    // A device comes into being at its first mention, so B is opened after A's first save.
    const on = named.get(name) ?? device()
    named.set(name, on)
    // The number in the note is that of the devices so far, so A's note says 1 and B's says 2. On
    // the same day the two still count as one reward, though their notes differ.
    if (action === 'reward') on.reward(Number(amount), `每日签到（第${named.size}天）`)
    else if (action !== 'newcomer') await on[action as 'buy' | 'restore'](Number(amount))
    else
      for (let days = 0; days < Number(amount); days++, nextDay())
        on.reward(newcomerGift.credits, NEWCOMER_NOTE)
  }
  for (const [name, balance] of Object.entries(expected)) {
    const { store, account, all } = named.get(name) as Device
    // No story touches the stars, so the 300 must come through all restores unchanged.
    expect([name, store.use(credits).balance(account), store.use(starWallets).balance(account)]).toEqual([
      name,
      balance,
      300,
    ])
    // A reset empties the ledger while the balance lives on, so the entries can't add up to it
    // there.
    if (story.includes('reset')) continue
    // The ledger explains the balance, and its pages have no gaps
    expect(
      all('select total(amount) as sum, max(line) - min(line) + 1 - count(*) as gaps from credit_entry'),
    ).toEqual([{ sum: balance, gaps: 0 }])
  }
})

test('a chat card that was used on one device is used on the other', async () => {
  const { device, now } = devices()
  const [one, other] = [device(), device()]
  const card = {
    source: 'mall',
    occasion: 'bought',
    unit: 'days',
    length_ms: DAY_MS,
    scopes: 'chat',
  } as const
  const cardsOf = ({ store, account }: Device) => store.use(chatCards).all(account)
  for (const _ of [1, 2])
    one.store.use(chatCards).add(one.account, { ...card, expires_at: now() + 9 * DAY_MS })
  await one.save()
  await other.restore()
  // Using the second card prolongs the first, which is why one card of two days is expected at the
  // end.
  for (const { id } of cardsOf(other)) cardBag(other.service).activate(other.account, id)
  // The backup still holds both cards unused, and they must not come back beside the used one.
  await other.restore()
  await other.save()
  await one.restore()
  for (const side of [one, other])
    expect(cardsOf(side)).toMatchObject([{ length_ms: 2 * DAY_MS, started_at: expect.any(Number) }])
})

test('a free card that two devices gave counts once, and cards that were bought count twice', async () => {
  const { device } = devices()
  const [one, other] = [device(), device()]
  for (const { service, store, account, call } of [one, other]) {
    // Sign-ins for today and the two days before, so that the claim that follows succeeds on both
    // devices.
    for (let ago = 0; ago < 3; ago++)
      store.use(activityClaims).take(account, 'card-signin', localDay(service.now() - ago * DAY_MS))
    expect(await call('/outside/cloud/api/activities/checkin-reward/claim', { reward_id: 1 })).toMatchObject({
      success: true,
    })
    cardBag(service).grant(account, { days: 1, source: 'exchange' })
  }
  await one.save()
  await other.restore()
  // Two claims were made and two cards exchanged: one claimed card is left, but both exchanged
  // ones.
  expect(other.all('select source from chat_card order by source').map(({ source }) => source)).toEqual([
    'claim',
    'exchange',
    'exchange',
  ])
})

/** Gives the account a row in every table of the standing. */
function fillStanding({ store, account, idOf }: Pick<Phone, 'store' | 'account' | 'idOf'>) {
  const references: Record<string, unknown> = {
    account_id: account,
    character_id: idOf('顾砚'),
    activity_id: 'good-morning',
    role_id: 1,
  }
  const checked: Record<string, unknown> = {
    status: 'paid',
    unit: 'days',
    currency: 'stars',
    day: '2026-03-07',
    author: `${account}`,
  }
  // Columns that may be null are left out, unless they belong to the key or hold the account. The
  // row has what the schema demands and little more.
  const columnsOf = store.db.prepare(
    'select name, type from pragma_table_info(?) where "notnull" or pk or name = \'account_id\'',
  )
  for (const table of [...Object.keys(standingTables), 'claw_player', 'star_owed']) {
    if (['credit_entry', 'star_entry', 'gift'].includes(table)) continue
    // A name in `references` wins over one in `checked`; the rest get 'some' or 1 by their type.
    // The next test counts on these fillers, such as a streak of 1.
    const row = (columnsOf.all(table) as { name: string; type: string }[]).map(
      ({ name, type }) =>
        [name, references[name] ?? checked[name] ?? (type === 'TEXT' ? 'some' : 1)] as [string, string],
    )
    store.db
      .prepare(
        `insert into ${table} (${row.map(([name]) => `"${name}"`).join()}) values (${row.map(() => '?').join()})`,
      )
      .run(...row.map(([, value]) => value))
  }
}

test('an empty data folder gets every row of the account, with its models and published pictures, but no imported songs', async () => {
  const { device, now } = devices()
  // The neighbour gives the new account another id than the old one has, which shows whether the
  // ids in the rows are translated.
  const [old, fresh] = [device(), device(1)]
  // The activity `good-morning` has to exist before a row can refer to it.
  for (const { service } of [old, fresh]) seedActivities(service)
  fillStanding(old)
  old.store.db.exec("update withdrawn set id = 'another'") // Else it would name the story and the role
  const model = {
    id: 'm',
    name: 'm',
    provider: 'custom',
    model_id: 'm',
    api_key: 'sk-own',
    base_url: 'https://own.test',
  }
  old.store.use(appSettings).write(old.account, { models: [model], active_model_id: 'm' })
  fresh.store.use(appSettings).write(fresh.account, { models: [], active_model_id: '' })
  const song = old.store
    .use(files)
    .add(old.account, { purpose: 'music', type: 'audio/mpeg', bytes: Buffer.from('ID3 song') }, now())
  // 'some' is the id that `fillStanding` gave the role.
  objectStorage(old.service).published.write('agent-plaza/some/avatar.jpg', 'portrait')
  await old.call('/api/proactive/block/顾砚', { blocked: true })
  // The old device has the day before, 2026-03-07, with a streak of 1. Once both days are on one
  // device, this one follows and must say 2.
  fresh.store.use(checkins).add(fresh.account, { day: '2026-03-08', streak: 1, reward: 5, is_repair: 0 })
  await old.save()

  // `checkin` is left out because the new device has a row of its own there, which would make the
  // counts differ.
  const carried = [...Object.keys(standingTables), ...balanceTables].filter(
    (name) => !['adopted_share', 'checkin'].includes(name),
  )
  const countsOf = ({ store, account }: Device) =>
    store
      .use(schema)
      .accountTables()
      .filter(({ name }) => carried.includes(name))
      .map(({ name, ofAccount }) => [
        name,
        store.db.prepare(`select * from ${name} where ${ofAccount}`).all(account).length,
      ])
  // Equal counts would prove nothing for a table that is empty on both sides.
  expect(countsOf(old).filter(([, count]) => count === 0)).toEqual([])
  expect(await fresh.restore()).toMatchObject({ blocked: ['顾砚'] })
  // A second round must leave the same number of rows, and one coin and one play rather than two.
  await old.save()
  await fresh.restore()
  expect(countsOf(fresh)).toEqual(countsOf(old))

  // The author is now the new device's account, though the row was written with the old id.
  expect(fresh.all('select author from plaza_role')).toEqual([{ author: `${fresh.account}` }])
  expect(fresh.all('select character_id from text_game')).toEqual([{ character_id: fresh.idOf('顾砚') }])
  expect(fresh.all('select coins, plays from claw_player')).toEqual([{ coins: 1, plays: 1 }])
  expect(fresh.all('select streak from checkin order by day')).toEqual([{ streak: 1 }, { streak: 2 }])
  expect(fresh.store.use(appSettings).activeModel(fresh.account)).toEqual(model)
  expect(fresh.store.use(files).read(fresh.account, song)).toBeUndefined()
  expect(objectStorage(fresh.service).published.read('agent-plaza/some/avatar.jpg')?.toString()).toBe(
    'portrait',
  )
  // The model's key and the standing's tables, which the backup carries, stay out of the exported
  // file. The song's id isn't in it either.
  expect(await old.exported()).not.toMatch(
    new RegExp(['sk-own', song, ...carried.map((name) => `"table":"${name}"`)].join('|')),
  )
})

test('a backup from before the standing was saved still restores, and leaves the balance', async () => {
  const { device } = devices()
  const [old, fresh] = [device(), device()]
  old.say('顾砚', '明天见')
  old.buy(1000)
  await old.save()
  const cloud = backupCloud(old.service, old.account)
  for (const name of await cloud.names()) if (name.endsWith('.standing')) await cloud.remove(name)
  await fresh.restore()
  // The message arrives, but the 1000 bought credits were in the removed files, so the new account
  // keeps its 500 and doesn't reach 1500.
  expect([fresh.said('顾砚').at(-1), fresh.balance()]).toEqual(['明天见', 500])
})
