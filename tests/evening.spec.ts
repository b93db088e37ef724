// One evening as a new user spends it, by taps alone: from the login page to a second phone and the deletion.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test as base, expect } from '@playwright/test'
import * as first from './evening/firstPhone.ts'
import { startPeer } from './evening/peer.ts'
import { newPhone, type Phone } from './evening/phone.ts'
import * as second from './evening/secondPhone.ts'
import { user, words } from './evening/story.ts'
import { filesIn, rowsIn, textsFoundIn } from './evening/traces.ts'
import { launchWithMicrophone } from './support/microphone.ts'

interface Evening {
  /** The folder that all phones of the evening use as their cloud. */
  backups: string
  /**
   * Each call starts another phone with a data folder numbered by the phones so far: phone-1, then
   * phone-2.
   */
  switchOn: (settings: Record<string, string>) => Promise<Phone>
}

const test = base.extend<{ evening: Evening }>({
  // What stands before `use` prepares the evening, and what follows it cleans up once the test
  // body has ended.
  evening: async ({}, use) => {
    const folder = await mkdtemp(join(tmpdir(), 'evening-'))
    const backups = join(folder, 'backups')
    const browser = await launchWithMicrophone(words.inCall, folder)
    const phones: Phone[] = []
    async function switchOn(settings: Record<string, string>) {
      const dataFolder = join(folder, `phone-${phones.length + 1}`)
      // BACKUP_DIR comes last in the spread, so a phone's own settings can't move it away from the
      // shared folder.
      const phone = await newPhone(browser, dataFolder, { ...settings, BACKUP_DIR: backups })
      phones.push(phone)
      return phone
    }
    await use({ backups, switchOn })
    // The first phone was already switched off in the middle of the evening, so `switchOff` has to
    // bear a second call.
    for (const phone of phones) await phone.switchOff()
    await browser.close()
    // Goes last, since the services keep their data in this folder until they are stopped.
    await rm(folder, { recursive: true })
  },
})

test.use({ actionTimeout: 20_000 })
test.describe.configure({ timeout: 300_000 })

/** Gives the function that runs one step on the phone, and fails the step in which anything went wrong. */
const stepsOn =
  (phone: Phone, hasModel: boolean) =>
  <Result>(title: string, act: (phone: Phone, hasModel: boolean) => Promise<Result>) =>
    test.step(title, () =>
      act(phone, hasModel).finally(() => expect.soft(phone.trouble.splice(0)).toEqual([])),
    )

/**
 * Without `models` the same steps run, and `hasModel` is false in each, so they expect the answers
 * of a service that has no model. The order matters: every step begins on the screen where the one
 * before it ended.
 */
async function spendEvening({ backups, switchOn }: Evening, models?: Record<string, string>) {
  const oldPhone = await switchOn(models ?? {})
  let step = stepsOn(oldPhone, models !== undefined)
  await step('register', first.register)
  await step('answer the age question', first.answerAgeQuestion)
  await step('follow the guides', first.followHomeGuides)
  await step('fill in the profile', first.fillInProfile)
  await step('meet the official character and chat', first.meetOfficialCharacter)
  await step('call her', first.call)
  await step('make a character from an old chat', first.makeCharacterFromOldChat)
  await step('make an agent and chat', first.makeAgentAndChat)
  await step('form a group', first.formGroup)
  await step('post a picture', first.post)
  await step('take a role from the plaza', first.takeRoleFromPlaza)
  await step('play', first.play)
  await step('check in', first.checkIn)
  await step('top up', first.topUp)
  // A text such as "1,003", which the second phone has to show again after restoring.
  const balance = await step('back up', first.backUp)
  await oldPhone.switchOff()

  // The two phones share no data folder, so what is found after the restore has to come through
  // the backup folder.
  const phone = await switchOn(models ?? {})
  const holdings = () => ({ rows: rowsIn(phone.dataFolder), files: filesIn(join(phone.dataFolder, 'files')) })
  // Taken before anyone registers. After the deletion, rows and files must equal this state, so a
  // leftover row counts as much as a missing one.
  const untouched = holdings()
  step = stepsOn(phone, models !== undefined)
  await step('register on a second phone', first.register)
  await step('answer the age question again', first.answerAgeQuestion)
  await step('restore', second.restore)
  await step('follow the guides again', first.followHomeGuides)
  await step('find the profile filled in', second.findProfile)
  await step('find the balance', () => second.findBalance(phone, balance))
  await step('find the characters, chats and group', second.findChats)
  await step('find the post and the game', second.findPostAndGame)

  const ownTexts = [user.phone, user.nickname, words.toOfficial, words.post]
  // Shows that the search does find texts that are there; otherwise the empty result after the
  // deletion would prove nothing. Each text is searched alone, since one hit would hide that the
  // others are missing.
  for (const text of ownTexts) expect(textsFoundIn(phone.dataFolder, [text])).not.toEqual([])
  expect(filesIn(backups)).not.toEqual([])
  await step('delete the account', second.deleteAccount)
  await step('nothing of it is left', async () => {
    expect(holdings()).toEqual(untouched)
    expect(textsFoundIn(phone.dataFolder, [...ownTexts, ...Object.values(words)])).toEqual([])
    expect(filesIn(backups)).toEqual([])
  })
}

test('an evening with no model', ({ evening }) => spendEvening(evening))

test('an evening with models for chat, speech and recognition', async ({ evening }) => {
  const peer = await startPeer()
  try {
    await spendEvening(evening, peer.settings)
    // Paths come sorted and without repeats, so many chat requests count once. The list fails both
    // when a model was never asked and when an unexpected path was called.
    expect(peer.calls()).toEqual(['/v1/audio/speech', '/v1/audio/transcriptions', '/v1/chat/completions'])
  } finally {
    peer.stop()
  }
})
