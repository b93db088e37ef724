/*
 * Checks how local entries are matched to the service's history, which replies count as new and
 * what a reload keeps. Messages are built with service-like timestamps within one minute, so order
 * and distance in time can be read off the seconds. `adoptStamps` writes into the entries it is
 * given, and `newReplies` relies on that: it looks behind the user's message only once that has
 * its service timestamp.
 */
import { expect, test } from 'vitest'
import type { SkillMessage } from '../../../contract/chat/chat.ts'
import { type ChatEntry, entryOf } from '../entries.ts'
import { adoptStamps, mergeHistory, newReplies } from './history.ts'

/**
 * Padding keeps the order of the strings the same as the order in time, which `mergeHistory` needs
 * when it compares stamps as text. `stamp(10, 6000)` gives 20260105_213010_006000.
 */
const stamp = (second: number, micro = 0) =>
  `20260105_2130${String(second).padStart(2, '0')}_${String(micro).padStart(6, '0')}`

const user = (content: string, ts: string): SkillMessage => ({ role: 'user', content, ts })
const reply = (content: string, ts: string): SkillMessage => ({ role: 'assistant', content, ts })
/**
 * The stamp looks like one from the service, so only `_isLocal` marks the entry as not yet
 * matched. `marks` come last and can override that.
 */
const sent = (content: string, second: number, marks: Partial<ChatEntry> = {}) =>
  entryOf({ ...user(content, stamp(second, 5000)), _isLocal: true, ...marks })
const shown = (messages: SkillMessage[]) => messages.map((message) => entryOf(message))

test('a reply counts as new when it follows the message that it answers', () => {
  const old = [user('早', stamp(1)), reply('早呀', stamp(2))]
  const own = sent('在吗', 10)
  const list = [...shown(old), own]
  const history = [
    ...old,
    user('在吗', stamp(10, 6000)),
    reply('在', stamp(11)),
    reply('怎么了', stamp(11, 1)),
  ]
  adoptStamps(list, history, own)
  expect(own.ts).toBe(stamp(10, 6000))
  expect(newReplies(history, list, own).map(({ content }) => content)).toEqual(['在', '怎么了'])
  // Once both replies are on the screen, their stamps are known and nothing is left over.
  expect(newReplies(history, [...list, ...shown(history.slice(3))], own)).toEqual([])
})

test('a greeting is shown once, whether the service kept it or not', () => {
  const greeting = entryOf({ role: 'assistant', content: '好久不见', ts: 1767619800000, _isLocal: true })
  const own = sent('在吗', 10)
  const turn = [user('在吗', stamp(10)), reply('在', stamp(11))]
  for (const history of [turn, [reply('好久不见', stamp(1)), ...turn]]) {
    // Copies for each round, since the first round gives the user's entry its final stamp and
    // clears `_isLocal`.
    const list = [greeting, own].map((entry) => entryOf({ ...entry }))
    const [, sentNow] = list
    adoptStamps(list, history, sentNow)
    // A greeting in the history stands before the user's message, so it isn't new even if it found
    // no match.
    expect(newReplies(history, list, sentNow).map(({ content }) => content)).toEqual(['在'])
  }
})

test('older pages that were never asked for bring nothing new', () => {
  const old = [reply('去年', stamp(1)), reply('早', stamp(5))]
  const own = sent('在吗', 10)
  const list = [...shown(old.slice(1)), own]
  const history = [...old, user('在吗', stamp(10)), reply('在', stamp(11))]
  adoptStamps(list, history, own)
  // The history is cut off before its first known message, stamp 5, so the reply at stamp 1 is
  // left out.
  expect(newReplies(history, list, own)).toHaveLength(1)
})

test('a retry gets the timestamp of its own message, and the failed one stays failed', () => {
  const failed = sent('在吗', 10, { _failed: true })
  const own = sent('在吗', 40)
  // The history has one such message for two entries with the same words. The entry passed as
  // `first` takes it, and a taken message is no longer open to the failed one.
  adoptStamps([failed, own], [user('在吗', stamp(40))], own)
  expect([failed._failed, failed._isLocal, own._isLocal]).toEqual([true, true, false])
})

test('a message counts as sent when the history has it after all', () => {
  const failed = sent('在吗', 10, { _failed: true, _retryable: true })
  // The stamps differ in their last six digits, 005000 against 000000, and must match all the
  // same.
  adoptStamps([failed], [user('在吗', stamp(10))])
  expect([failed._failed, failed._retryable]).toEqual([false, false])
})

test('a slow history response keeps the messages added meanwhile', () => {
  const old = [user('早', stamp(1)), reply('早呀', stamp(2))]
  const talk = shown([user('在吗', stamp(10)), reply('在', stamp(11)), reply('怎么了', stamp(11, 1))])
  const words = (list: ChatEntry[]) => list.map(({ content }) => content)
  // Everything in `talk` is later than stamp 2, the newest in the response, so it can't have been
  // left out on purpose.
  expect(words(mergeHistory(talk, old))).toEqual(['早', '早呀', '在吗', '在', '怎么了'])
  expect(words(mergeHistory(talk, []))).toEqual(['在吗', '在', '怎么了'])
})

test('a failed message is not taken for an old one with the same words', () => {
  const failed = sent('早', 10, { _failed: true })
  // The old message is a day earlier than the failed one, and a match must not lie before its
  // entry.
  const merged = mergeHistory([failed], [user('早', '20260104_213010_000000')])
  expect(merged.map(({ _failed }) => _failed)).toEqual([undefined, true])
})

test('a reload keeps what failed and what is under way, each in its place', () => {
  const old = [user('早', stamp(1)), reply('早呀', stamp(20))]
  const [first, second] = shown(old)
  if (!first || !second) throw new Error('No entries')
  const failed = sent('没发出去', 10, { _failed: true })
  const diary = entryOf({ role: 'assistant', content: '日记不给看', ts: 1, _isLocal: true })
  const underWay = sent('在吗', 30, { _isSending: true })
  second._showText = true
  const merged = mergeHistory([first, failed, second, diary, underWay], [...old, reply('想你了', stamp(25))])
  // The failed message at second 10 goes between 1 and 20, and the pending one at 30 goes last.
  // The diary line is dropped, being local but neither failed nor pending.
  expect(merged.map(({ content }) => content)).toEqual(['早', '没发出去', '早呀', '想你了', '在吗'])
  expect(merged[2]?._showText).toBe(true)
})
