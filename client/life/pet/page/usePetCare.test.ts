/*
 * Drives feeding, revival and rewind against a fake service, and checks both what was charged and
 * what became of the pet. Each test calls open, which mounts the care and pose composables over a
 * chosen pet state, and then reads the requests that the service recorded. The pet state, the user
 * store and localStorage outlive a test, so the hook after each one empties the storage before it
 * loads the pet again.
 */
import { afterEach, expect, test } from 'vitest'
import { toasts } from '../../../shell/notices/notices.ts'
import { userStore } from '../../../shell/stores/userStore.ts'
import { fakeService, offline } from '../../../testing/fakeService.ts'
import { fillStorage } from '../../../testing/fullStorage.ts'
import { mountComposable } from '../../../testing/mountScreen.ts'
import { loadPetState, petState, recordIdle, savePetUnlocked, setPetName } from '../petState.ts'
import { POSE_TAP_CYCLE } from '../stage/poses.ts'
import { usePoseLife } from '../stage/usePoseLife.ts'
import { usePetCare } from './usePetCare.ts'

const DEDUCT = 'POST /api/user/credits/deduct'
/**
 * It costs 2 units, which the first test expects to be 40 credits.
 */
const tea = { name: '抹茶拿铁', img: '', affinity: 6, cost: 2 }

async function open(pet: Partial<typeof petState>, credits = 2000) {
  const service = fakeService({ [DEDUCT]: { ok: true, credits: 900 }, 'GET /api/user/credits': { credits } })
  const lines: string[] = []
  const { state, wait } = await mountComposable(() => {
    savePetUnlocked({ shuang: true })
    // The pet must be in place before usePetCare runs, because that settles hunger and looks for a
    // dead pet at once. With lastCheckTime at the present no hunger is due, so satiety stays as
    // given.
    Object.assign(petState, { lastCheckTime: Date.now() }, pet)
    return { care: usePetCare(), life: usePoseLife({ onLine: (line) => lines.push(line), onTap() {} }) }
  })
  userStore.credits = credits
  return { ...state, wait, service, lines }
}

afterEach(() => {
  localStorage.clear()
  loadPetState()
  userStore.credits = 0
})

test('two quick taps charge and feed once', async () => {
  const { care, service } = await open({ satiety: 70 }, 40)
  // The first call sets isCharging before it waits for the reply, so the second returns without a
  // request.
  await Promise.all([care.feedFood(tea), care.feedFood(tea)])
  expect(service.bodies(DEDUCT)).toEqual([{ amount: 40, note: '桌宠喂食-抹茶拿铁' }])
  expect(petState).toMatchObject({ satiety: 90, affinity: 6 })
  expect(care.talk.value).toBe('吃了 抹茶拿铁：好感度 +6，已扣 40.0 积分')
})

// The food costs 40, so 39.95 is too little. In the second row the credits would do, but 85 is
// above the fullness limit of 80.
test.each([
  [70, 39.95, '积分不足，先去充值吧'],
  [85, 500, '吃不下了，再吃要撑坏啦~'],
])('satiety %d with %d credits is not charged', async (satiety, credits, line) => {
  const { care, service } = await open({ satiety }, credits)
  await care.feedFood(tea)
  expect([care.talk.value, service.sent(DEDUCT).length]).toEqual([line, 0])
})

test('a full device keeps no new name and no food, and says so before anything is paid', async () => {
  const { care, service } = await open({ satiety: 70 })
  fillStorage()
  expect(setPetName('小黑')).toBe(false)
  expect(toasts.value.map(({ text }) => text)).toEqual(['本机存储空间不足，刚才的更改没有保存'])
  await care.feedFood(tea)
  // Nothing is sent because charge gives up when the open request can't be stored.
  expect([petState.satiety, service.sent(DEDUCT)]).toEqual([70, []])
  toasts.value = []
  recordIdle() // Runs at every tap
  expect(toasts.value).toEqual([])
})

test('a failed charge leaves the pet unfed', async () => {
  const { care, service, wait } = await open({ satiety: 70 })
  service.answer({ [DEDUCT]: offline })
  // Not awaited, so that the time can be moved on while the charge is under way.
  void care.feedFood(tea)
  await wait(20_000)
  expect([petState.satiety, care.isCharging.value]).toEqual([70, false])
})

test('a revival whose answer was lost is not paid again after a reload; the next one is', async () => {
  const dead = { alive: false, satiety: 0 }
  const first = await open(dead)
  first.service.answer({ [DEDUCT]: offline })
  void first.care.buyRevival()
  await first.wait(5000)
  expect(first.care.deathNote.value).toContain('可能已经付了')
  const kept = localStorage.getItem('rerev_open_request_pet_桌宠复活卡') // All that outlives the page
  loadPetState()
  const { care, service } = await open(dead, 20) // The first one was taken
  expect(care.deathNote.value).toContain('上一笔没有收到结果')
  // A revival costs 680, yet 20 credits don't stop it: isShort skips the comparison while a
  // request for the same purpose is open.
  await care.buyRevival()
  // The lost purchase is settled by now, so this second death needs a new payment with a key of
  // its own.
  Object.assign(petState, dead)
  userStore.credits = 2000
  await care.buyRevival()
  const keyOf = ({ headers }: { headers?: HeadersInit }) => new Headers(headers).get('Idempotency-Key')
  const [lost] = first.service.sent(DEDUCT).map(keyOf)
  const [again, next] = service.sent(DEDUCT).map(keyOf)
  expect(kept).toEqual(expect.stringContaining(`"${lost}"`))
  expect(again).toBe(lost)
  expect(next).not.toBe(lost)
})

test('a revival whose answer an earlier version was waiting for is not paid again either', async () => {
  localStorage.setItem('rerev_pet_v2', JSON.stringify({ alive: false, openCharges: { 桌宠复活卡: 'pet-1' } }))
  loadPetState()
  // No values are passed, since the stored record already says that the pet is dead.
  const { care, service } = await open({})
  await care.buyRevival()
  expect(service.sent(DEDUCT).map(({ headers }) => headers.get('Idempotency-Key'))).toEqual(['pet-1'])
})

test('revival and rewind restore the affinity, and a second rewind costs nothing', async () => {
  const { care, service, wait } = await open({ alive: false, satiety: 0, affinitySnapshot: 42 })
  expect(care.isDeathOpen.value).toBe(true)
  await care.buyRevival()
  await care.buyRewind()
  await care.buyRewind()
  await wait(1500)
  // Two entries for three purchases: isRewound ends the second rewind before it is sent.
  expect(service.bodies(DEDUCT)).toMatchObject([{ amount: 680 }, { amount: 480 }])
  expect([petState.affinity, care.isDeathOpen.value]).toEqual([42, false])
})

test('a revived pet can still be given back its affection on a later visit, but not less than it has', async () => {
  const { care, service } = await open({ alive: true, affinity: 3, affinitySnapshot: 42 })
  expect([care.canRewind.value, care.isDeathOpen.value]).toEqual([true, false])
  care.offerRewind()
  await care.buyRewind()
  expect([petState.affinity, care.canRewind.value, service.sent(DEDUCT).length]).toEqual([42, false, 1])
  // With 50 the pet has more than the snapshot of 42, so there is nothing to offer.
  Object.assign(petState, { affinity: 50, affinitySnapshot: 42 })
  expect(care.canRewind.value).toBe(false)
})

test('taps go round all poses, except while the pet is starving', async () => {
  const { life, lines } = await open({ satiety: 10 })
  life.next()
  expect(lines).toEqual(['救救我…快饿死了…'])
  petState.satiety = 75
  const played = Array.from({ length: 21 }, () => {
    life.next()
    return life.action.value
  })
  // The cycle takes 20 taps, and the 21st plays happy.
  expect(played).toEqual([...POSE_TAP_CYCLE, 'happy'])
})
