/*
 * Drives a small player for a list of songs or one file from the phone, both on the shared audio
 * element. The computed song takes the phone's file while there is one, otherwise the list entry
 * at position. Samples fill the list until load replaces them.
 */
import { computed, ref, shallowRef } from 'vue'
import { textOf } from '../../../../contract/fields.ts'
import { useBriefly } from '../../../kit/useBriefly.ts'
import {
  getSharedAudioTrack,
  pauseSharedAudio,
  playSharedAudio,
  sharedAudioElement,
} from '../../../media/music/sharedAudio.ts'
import { type HotSong, loadHotSongs, playAddress } from '../hotSongs.ts'

const emojis = ['🎵', '🌾', '🌿', '🍀', '🎶', '💿', '🎧', '🌸']
const pastel = (hue: number) => `linear-gradient(135deg, hsl(${hue} 70% 88%), hsl(${hue + 30} 60% 76%))`
/**
 * Hues go on by 45 degrees and wrap at 360: position 0 has 340, position 1 has 25. The emojis
 * repeat after eight.
 */
const dressed = (song: HotSong, position: number) => ({
  ...song,
  emoji: emojis[position % emojis.length],
  bg: pastel((340 + position * 45) % 360),
})

/** Shown until the hot songs arrive; without an id they can't be played. */
const samples = [
  { title: '晴天', artist: '周杰伦' },
  { title: '稻香', artist: '周杰伦' },
  { title: '平凡之路', artist: '朴树' },
  { title: '小幸运', artist: '田馥甄' },
].map((song, position) => dressed({ ...song, id: '', platform: 'qq' }, position))

const phoneTrack = (name: string) => ({
  isLocal: true,
  title: name || '本地歌曲',
  artist: '手机音乐',
  id: 'local',
  platform: 'local',
  emoji: '🎧',
  bg: pastel(240),
})

/** An object URL doesn't survive a reload, so only one that the audio element still holds is valid. */
function livePhoneSong() {
  const track = getSharedAudioTrack()
  if (track?.isLocal !== true || !track.src.startsWith('blob:') || sharedAudioElement?.src !== track.src)
    return undefined
  return { name: textOf(track.title), address: track.src }
}

/** The gallery's small player. Its music goes on when the page is left. */
export function useMusicPreview() {
  const songs = shallowRef(samples)
  const position = ref(0)
  const isPlaying = ref(false)
  const [message, tell] = useBriefly('', 2000)
  const phoneSong = shallowRef(livePhoneSong())
  const song = computed(() =>
    phoneSong.value ? phoneTrack(phoneSong.value.name) : songs.value[position.value],
  )

  function tellUnplayable() {
    isPlaying.value = false
    tell('这首歌需会员或已下架，换一首试试')
  }
  // The phone's file comes before the list. A sample has an empty id, so it reaches the return and
  // isPlaying stays false.
  function toggle() {
    if (isPlaying.value) pauseSharedAudio()
    else if (phoneSong.value) playSharedAudio(phoneSong.value.address, undefined, song.value)
    else if (song.value?.id) playSharedAudio(playAddress(song.value), tellUnplayable, song.value)
    else return
    isPlaying.value = !isPlaying.value
  }
  function step(by: 1 | -1) {
    // The phone's file stands alone, so there is nothing to step to.
    if (phoneSong.value) return
    // Adding the length keeps a step back from going negative: with 4 songs, position 0 goes to 3.
    position.value = (position.value + by + songs.value.length) % songs.value.length
    toggle()
  }
  function takeFile(file: File) {
    // An object URL keeps its file alive until it is revoked, and the next line drops this
    // address.
    if (phoneSong.value) URL.revokeObjectURL(phoneSong.value.address)
    // Only the last extension goes, so 'a.b.mp3' becomes 'a.b'. A name that ends up empty is shown
    // as '本地歌曲'.
    phoneSong.value = { name: file.name.replace(/\.[^.]*$/, ''), address: URL.createObjectURL(file) }
    isPlaying.value = false
  }
  async function load() {
    const hot = await loadHotSongs()
    // An empty list keeps the samples, so song still has something to show.
    if (hot.length === 0) return
    songs.value = hot.slice(0, 10).map(dressed)
    // Starts at the track the shared audio already has. If it isn't among these ten, findIndex
    // gives -1, which becomes 0.
    position.value = Math.max(
      0,
      songs.value.findIndex(({ id }) => id === getSharedAudioTrack()?.id),
    )
  }

  void load()
  return { song, isPlaying, message, toggle, step, takeFile }
}
