/*
 * Steps through the hot songs on the shared audio element and keeps the play state and label for a
 * widget. The songs are loaded after mounting, and toggle and next both work through play and
 * stop. While the list is empty, next does nothing.
 */
import { onMounted, onScopeDispose, ref } from 'vue'
import { playSharedAudio } from '../../../media/music/sharedAudio.ts'
import { type HotSong, loadHotSongs, playAddress } from '../hotSongs.ts'

/** Plays the hot songs. `isPlaying` is what the user last asked of this widget, whatever the element does. */
export function useWallMusic() {
  const isPlaying = ref(false)
  const label = ref('♪ 点击播放')
  let songs: HotSong[] = []
  let index = 0

  function play() {
    const song = songs[index] ?? songs[0]
    label.value = song ? `♪ 点击播放 · ${song.title}` : '♪ 加载失败 · 换一首'
    if (!song) return
    playSharedAudio(playAddress({ ...song, platform: 'qq' }), null, {
      title: song.title,
      artist: song.artist || '未知歌手',
    })
    isPlaying.value = true
  }
  function stop() {
    isPlaying.value = false
    window.__rerevSharedAudio?.pause()
  }
  function next() {
    if (songs.length === 0) return
    stop()
    // After the last song it begins again at the first.
    index = (index + 1) % songs.length
    play()
  }

  onMounted(async () => {
    window.__wallNextSong = next
    songs = await loadHotSongs()
  })
  onScopeDispose(() => {
    stop()
    // Another instance may have put its own function there since, and that one must stay.
    if (window.__wallNextSong === next) delete window.__wallNextSong
  })
  return { isPlaying, label, next, toggle: () => (isPlaying.value ? stop() : play()) }
}
