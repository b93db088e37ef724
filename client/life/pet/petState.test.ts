/*
 * Runs the pet's state against the test's localStorage: each test loads the state through
 * `start()`, acts through the exported functions, then reads the reactive objects or the stored
 * record. The state lives in the module, so loading it again is what stands for a new run of the
 * client.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import {
  addPetFragments,
  currentPet,
  feed,
  loadPetFragments,
  loadPetState,
  petAction,
  petNotify,
  petSpeech,
  petState,
  petWelcome,
  setPet,
  startTrial,
  togglePet,
  trialLeftText,
  unlockPetWithFragments,
} from './petState.ts'

const stored = () => JSON.parse(localStorage.getItem('rerev_pet_v2') ?? 'null')

function start(record?: object) {
  if (record) localStorage.setItem('rerev_pet_v2', JSON.stringify(record))
  loadPetState()
}

test('a pet that was left switched on is stored as off at the next start', () => {
  start({ enabled: true, name: '小黑', affinity: 12 })
  expect(stored()).toMatchObject({ enabled: false, name: '小黑', affinity: 12 })
  expect(stored()).not.toHaveProperty('dragging')
})

test('a hundred fragments open the next pet, and with the first one feeding and remarks', () => {
  start()
  togglePet()
  const before = petSpeech.seq
  petNotify('chat', '林夏')
  // With no pet unlocked yet, `petNotify` returns before it looks at the chat, so the number stays
  // the same.
  expect(petSpeech.seq).toBe(before)
  expect(feed()).toMatchObject({ ok: false, locked: true })

  addPetFragments(120)
  expect(unlockPetWithFragments()).toEqual({ ok: true, pid: 'shuang', name: '霜' })
  // The first unlock takes 100 of the 120; the 20 left are too few for the next in order, chai.
  expect(loadPetFragments()).toBe(20)
  expect(unlockPetWithFragments()).toMatchObject({ ok: false, pid: 'chai' })

  petNotify('chat', '林夏')
  expect(petSpeech).toMatchObject({ text: expect.stringMatching(/./), seq: before + 1 })
  expect(petAction.type).toBe('sad')
  expect(stored().memory.chatTargets).toEqual({ 林夏: 1 })
  petState.satiety = 50
  expect(feed(3)).toEqual({ ok: true, msg: '❤️ 好感度 +3（初识）' })
  expect(stored()).toMatchObject({ satiety: 70, affinity: 3 })
})

test('the previous pet returns when a trial ends', () => {
  vi.useFakeTimers({ now: 1_800_000_000_000 })
  // Registered up front, so that the real clock comes back even when an expectation below fails.
  onTestFinished(() => void vi.useRealTimers())
  start()
  setPet('lin')
  // The choice is stored, but lin is neither unlocked nor on trial, so the default pet is shown.
  expect(currentPet().id).toBe('mo')
  startTrial('lin')
  vi.advanceTimersByTime(55_000)
  // 1200 seconds less 55 leave 1145, which is 19:05.
  expect([currentPet().id, trialLeftText('lin')]).toEqual(['lin', '19:05'])
  vi.advanceTimersByTime(20 * 60_000)
  expect(currentPet().id).toBe('mo')
  expect(petState.petId).toBe('lin')
})

test('it greets once in each run, and only when switched on', () => {
  start()
  // A call while the pet is off must not use up the greeting of this run.
  expect(petWelcome()).toBe('')
  togglePet()
  expect(petWelcome()).toMatch(/墨|初次见面/)
  expect(petWelcome()).toBe('')
})
