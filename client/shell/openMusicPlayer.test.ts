/*
 * Checks how a button's data attributes become the session in the music store. `open` puts a mock
 * in place of the global router, calls the opener with the given attributes and returns the state
 * of the store.
 */
import { expect, test, vi } from 'vitest'
import { openMusicPlayer } from './openMusicPlayer.ts'
import { musicSession } from './stores/musicSession.ts'

const push = vi.fn<(path: string) => void>()

function open(data: Record<string, string>) {
  vi.stubGlobal('__rerevRouter', { push })
  const element = document.createElement('button')
  Object.assign(element.dataset, data)
  openMusicPlayer(element)
  return musicSession.getState()
}

test('a song in message markup is played', () => {
  // `&amp;` and `&lt;` are decoded, but `&region` stays as it is. The missing title falls back to
  // 未知歌曲.
  const session = open({ url: 'https://m.cn/a.mp3?x=1&amp;y=2&region=cn', artist: 'A &lt;B&gt; <img src=x>' })
  expect(session).toMatchObject({
    songTitle: '未知歌曲',
    songArtist: 'A <B> <img src=x>',
    songUrl: 'https://m.cn/a.mp3?x=1&y=2&region=cn',
    sourceName: 'AI',
    active: true,
  })
  expect(push).toHaveBeenCalledWith('/music-player')
})

test("an address that isn't a sound or a picture isn't taken over", () => {
  // `&#115;` stands for an `s`, so this shows its scheme only once it is decoded; the address has
  // to be judged after that step.
  const session = open({ url: 'java&#115;cript:alert(1)', cover: 'data:text/html,x', title: 'T' })
  expect(session).toMatchObject({ songTitle: 'T', songUrl: '', songCover: '' })
})
