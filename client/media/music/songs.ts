/*
 * Gives songs their identity and turns their platform, preview flag and licence into short labels.
 * Platforms without an entry of their own fall back to a general "open" label.
 */
import { BUILT_IN, type Song } from '../../../contract/play/music.ts'
import { minutesAndSeconds } from '../../kit/time.ts'

const sourceLabels = new Map([
  ['itunes', '华语金曲'],
  ['radio_cn', '华语电台'],
  ['radio', '网络电台'],
  ['local', '本机音乐'],
  ['jamendo', 'CC 曲库'],
  [BUILT_IN, '内置曲目'],
])

const badges = new Map([
  ['radio', '电台'],
  ['jamendo', 'CC'],
  ['local', '本机'],
  [BUILT_IN, '内置'],
])

/**
 * The platform is part of the key because ids may repeat between platforms: `local:7` and
 * `radio:7` are different songs.
 */
export const songKey = ({ platform, id }: Song) => `${platform}:${id}`
export const holdsSong = (songs: Song[], song: Song) => songs.some((one) => songKey(one) === songKey(song))
export const isPreview = (song: Song) => song.platform === 'itunes' || Boolean(song.preview)
export const sourceLabel = (platform = '') => sourceLabels.get(platform) ?? '开放曲库'
/**
 * Being a preview outranks the platform, so a preview from 'jamendo' gets '试听' and not 'CC'.
 */
export const songBadge = (song: Song) => (isPreview(song) ? '试听' : (badges.get(song.platform) ?? '开放'))
export const formatClock = (seconds = 0) => minutesAndSeconds(seconds, 2)

/** Empty when the song names no licence, or reserves all rights. */
export function licenceTag(song: Song) {
  if (!song.license || song.license === 'All rights reserved') return ''
  if (isPreview(song)) return '官方试听'
  if (song.platform === 'local') return '本机文件'
  return /cc/i.test(song.license) ? 'CC 授权' : '开放授权'
}
