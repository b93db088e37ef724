/*
 * Builds the state and controls of one player visit and hands them to descendant components by
 * injection. `song` is derived from `queue` and `index`, but sound doesn't follow them by itself:
 * a song is loaded only when `start` runs, at creation or through `playIndex`. Playback events
 * from `useAudio` come back here to move to the next song, fade the volume for the sleep timer and
 * report listening totals. The last report is made when the scope is disposed.
 */
import { computed, type InjectionKey, onScopeDispose, provide, ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import type { Song } from '../../../../contract/play/music.ts'
import { injected } from '../../../kit/injected.ts'
import { useBriefly } from '../../../kit/useBriefly.ts'
import { musicSession } from '../../../shell/stores/musicSession.ts'
import { readFavouriteSongs, toggleFavourite } from '../favouriteSongs.ts'
import { musicHistory } from '../musicHistory.ts'
import { holdsSong, songKey } from '../songs.ts'
import { nextIndex, queueOf, type RepeatMode, startIndex } from './queue.ts'
import { shareSong } from './shareSong.ts'
import { clearMediaSession, updateMediaSession } from './systemControls.ts'
import { useAudio } from './useAudio.ts'
import { useReaction } from './useReaction.ts'
import { useSleepTimer } from './useSleepTimer.ts'

type SheetName = 'queue' | 'timer' | 'add' | 'source' | 'chat'

const TOAST_MS = 1800
/** A playing element reports its time about four times a second. */
const SECONDS_PER_UPDATE = 0.25

/**
 * `as const` keeps the values as literal modes, so a lookup can be assigned straight back to
 * `repeat`.
 */
const repeatAfter = { off: 'all', all: 'one', one: 'off' } as const
const repeatNames = { off: '不循环', all: '列表循环', one: '单曲循环' }

function createPlayer() {
  const router = useRouter()
  const session = shallowRef(musicSession.getState())
  const queue = shallowRef(queueOf(session.value))
  const index = ref(startIndex(session.value?.queueIndex, queue.value.length))
  const song = computed<Song | undefined>(() => queue.value[index.value])
  const partnerName = computed(() => session.value?.sourceName || 'TA')
  const isShuffled = ref(false)
  const repeat = ref<RepeatMode>('off')
  const favourites = shallowRef(readFavouriteSongs())
  const sheet = ref<SheetName>()
  const [toast, tell] = useBriefly('', TOAST_MS)
  const { reaction, startReaction } = useReaction()
  // Keys of the songs started during this visit. Being a set, it counts a replayed song once.
  const played = new Set<string>()
  let seconds = 0

  // The callback names `audio` before it is declared. That works because the timer calls it from
  // an interval, after `createPlayer` has finished.
  const sleepTimer = useSleepTimer(() => {
    audio.pause()
    tell('定时到，已暂停')
  })
  const audio = useAudio({
    played() {
      // A finished sleep timer leaves the volume faded, so playing again without a timer brings it
      // back to full.
      if (sleepTimer.minutes.value === 0) audio.setVolume(1)
    },
    progressed(time) {
      // Counts updates instead of comparing positions, so a seek doesn't add the stretch it skips:
      // 40 updates make 10 seconds.
      seconds += SECONDS_PER_UPDATE
      const volume = sleepTimer.fadedVolume()
      if (volume !== undefined) audio.setVolume(volume)
      // Holds from about 9.5 to 10.5 around each multiple of ten, so several updates in a row send
      // a report. They carry totals, not increments.
      if (Math.round(time) % 10 === 0) reportPlayStats()
    },
    ended: () => playNext(true),
    failed: () => tell('这首音频暂时不可用，换一首试试'),
  })

  function start(next: Song) {
    played.add(songKey(next))
    seconds = 0
    startReaction(next.id)
    audio.load(next)
    updateMediaSession(next, session.value?.sourceName ?? '', {
      play: audio.togglePlay,
      pause: audio.pause,
      previoustrack: playPrevious,
      nexttrack: () => playNext(false),
    })
  }

  // A place outside the queue is ignored before anything changes, which lets callers pass one
  // without checking.
  function playIndex(place: number) {
    const next = queue.value[place]
    if (!next) return
    index.value = place
    session.value =
      musicSession.updateSong({ ...next, queue: queue.value, queueIndex: place }) ?? session.value
    if (sheet.value === 'queue') sheet.value = undefined
    start(next)
  }

  function playNext(fromEnd: boolean) {
    if (!song.value) return
    // Only a song that ended by itself is restarted. A skip passes false and goes on to
    // `nextIndex`.
    if (fromEnd && repeat.value === 'one') return audio.restart()
    const place = nextIndex(index.value, queue.value.length, isShuffled.value, repeat.value)
    if (place !== undefined) return playIndex(place)
    audio.pause()
    tell('歌单听到最后了')
  }

  function playPrevious() {
    // At index 0 the queue's length stands in, so with 5 songs the first goes back to index 4,
    // while index 3 goes to 2. An empty queue gives -1, which `playIndex` ignores.
    playIndex((index.value || queue.value.length) - 1)
  }

  function cycleRepeat() {
    repeat.value = repeatAfter[repeat.value]
    tell(repeatNames[repeat.value])
  }

  function setSleepTimer(minutes: number) {
    sleepTimer.set(minutes)
    // The previous timer may already have been fading, so a new choice starts again from full
    // volume.
    audio.setVolume(1)
    sheet.value = undefined
    tell(minutes > 0 ? `${minutes} 分钟后自动暂停` : '已关闭定时')
  }

  const isFavourite = computed(() => song.value !== undefined && holdsSong(favourites.value, song.value))

  function toggleSongFavourite() {
    if (!song.value) return
    // Compared with the state afterwards, so that a toggle which changed nothing isn't announced.
    const wasFavourite = isFavourite.value
    favourites.value = toggleFavourite(song.value)
    if (isFavourite.value !== wasFavourite)
      tell(isFavourite.value ? '已收藏，下次一起听还能找到' : '已取消收藏')
  }

  function addToQueue(added: Song) {
    if (holdsSong(queue.value, added)) return
    const current = song.value
    // A session from a song card has its song outside the queue, where the added one would replace it
    if (current && session.value?.queue.length === 0) musicSession.enqueue(current)
    const state = musicSession.enqueue(added)
    if (!state) return
    session.value = state
    queue.value = queueOf(state)
    // With nothing playing, the first song of the new queue starts. Otherwise the current song
    // goes on undisturbed.
    if (!current) playIndex(0)
    tell('已加入队列')
  }

  async function share() {
    const outcome = song.value && (await shareSong(song.value, partnerName.value))
    if (outcome) tell(outcome)
  }

  function reportPlayStats() {
    if (!session.value?.sessionId || played.size === 0) return
    musicHistory.updateStats(session.value.sessionId, {
      count: played.size,
      seconds: Math.round(seconds),
      playedTitles: queue.value.filter((one) => played.has(songKey(one))).map(({ title }) => title),
    })
  }

  function leavePlayer() {
    reportPlayStats()
    if (session.value?.queue.length) void router.replace({ path: '/listen-together', query: { resume: '1' } })
    else if (!window.__rerevGoBack?.()) router.back()
  }

  /** For a sheet's `v-model:open`. */
  const sheetModel = (name: SheetName) =>
    computed({
      get: () => sheet.value === name,
      set(isOpen) {
        // A sheet may close only itself. If 'timer' has replaced 'queue', a late close from the
        // queue sheet leaves the timer open.
        if (isOpen || sheet.value === name) sheet.value = isOpen ? name : undefined
      },
    })

  if (song.value) start(song.value)
  onScopeDispose(() => {
    reportPlayStats()
    clearMediaSession()
  })

  return {
    ...audio,
    session,
    partnerName,
    queue,
    index,
    song,
    isShuffled,
    repeat,
    isFavourite,
    reaction,
    toast,
    sheet,
    sheetModel,
    sleepTimer,
    playIndex,
    playNext,
    playPrevious,
    cycleRepeat,
    setSleepTimer,
    toggleSongFavourite,
    addToQueue,
    share,
    leavePlayer,
  }
}

export type Player = ReturnType<typeof createPlayer>
const playerKey: InjectionKey<Player> = Symbol('player')

/** One visit of the player page; its pieces reach it through `usePlayer`. */
export function providePlayer() {
  const player = createPlayer()
  // `provide` reaches descendants only, so the providing component has to use the returned player.
  provide(playerKey, player)
  return player
}

export const usePlayer = (): Player => injected(playerKey)
