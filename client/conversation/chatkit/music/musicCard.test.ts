/*
 * Checks which song is found in a reply, and what text remains once the song is shown as a card.
 */
import { expect, test } from 'vitest'
import { parseMusicCard, withoutSongs } from './musicCard.ts'

// The first link is rebuilt from its id alone, so `uid=1` goes. The second ends before the
// full-width bracket.
test.each([
  ['听听这个[music:夜航|某歌手|/m/1.mp3]', { title: '夜航', artist: '某歌手', url: '/m/1.mp3', cover: '' }],
  [
    '[music:夜\n航 | 某歌手 |/m/1.mp3| /c.png]',
    { title: '夜 航', artist: '某歌手', url: '/m/1.mp3', cover: '/c.png' },
  ],
  [
    '在这 https://music.163.com/song?uid=1&id=123 快听',
    { title: '', artist: '', url: 'https://music.163.com/#/song?id=123', cover: '', source: 'netease' },
  ],
  [
    '（https://y.qq.com/n/ryqq/songDetail/001Abc）。好听',
    { title: '', artist: '', url: 'https://y.qq.com/n/ryqq/songDetail/001Abc', cover: '', source: 'qq' },
  ],
  ['没有歌 https://music.163.com/', null],
])('%s', (text, card) => {
  expect(parseMusicCard(text)).toEqual(card)
})

// A tag without an artist gives no card, so its text must stay whole.
test.each([
  ['听听这个[music:夜航|某歌手|/m/1.mp3]', '听听这个'],
  ['看 https://y.qq.com/n/ryqq/songDetail/001Abc，好听', '看 ，好听'],
  ['[music:坏了]', '[music:坏了]'],
])('the text of %s is shown without its song', (text, rest) => {
  expect(withoutSongs(text)).toBe(rest)
})
