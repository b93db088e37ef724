/*
 * Gives screens an icon component for a name that is known only at run time. The '~icons/…'
 * imports are resolved when the app is built, so a name can't be turned into an import later, and
 * each icon has to be imported here and entered in the map. A key repeats the last part of the
 * outline's import path, and a solid form comes from the same path with '-fill'. Keys are typed as
 * plain strings, so a misspelt name passes the type checker and `get` answers undefined.
 */
import type { Component } from 'vue'
import ArrowLeft from '~icons/ph/arrow-left'
import ArrowUp from '~icons/ph/arrow-up'
import BookOpen from '~icons/ph/book-open'
import SolidBookOpen from '~icons/ph/book-open-fill'
import CaretDown from '~icons/ph/caret-down'
import CaretLeft from '~icons/ph/caret-left'
import CaretRight from '~icons/ph/caret-right'
import ChatCircle from '~icons/ph/chat-circle'
import ChatCircleDots from '~icons/ph/chat-circle-dots'
import SolidChatCircleDots from '~icons/ph/chat-circle-dots-fill'
import SolidChatCircle from '~icons/ph/chat-circle-fill'
import Check from '~icons/ph/check'
import Clock from '~icons/ph/clock'
import SolidClock from '~icons/ph/clock-fill'
import DotsThree from '~icons/ph/dots-three'
import DownloadSimple from '~icons/ph/download-simple'
import Eye from '~icons/ph/eye'
import SolidEye from '~icons/ph/eye-fill'
import EyeSlash from '~icons/ph/eye-slash'
import SolidEyeSlash from '~icons/ph/eye-slash-fill'
import Flame from '~icons/ph/flame'
import SolidFlame from '~icons/ph/flame-fill'
import Gear from '~icons/ph/gear'
import SolidGear from '~icons/ph/gear-fill'
import Gift from '~icons/ph/gift'
import SolidGift from '~icons/ph/gift-fill'
import Heart from '~icons/ph/heart'
import SolidHeart from '~icons/ph/heart-fill'
import Keyboard from '~icons/ph/keyboard'
import SolidKeyboard from '~icons/ph/keyboard-fill'
import Lock from '~icons/ph/lock'
import SolidLock from '~icons/ph/lock-fill'
import MagnifyingGlass from '~icons/ph/magnifying-glass'
import SolidMagnifyingGlass from '~icons/ph/magnifying-glass-fill'
import Microphone from '~icons/ph/microphone'
import SolidMicrophone from '~icons/ph/microphone-fill'
import MicrophoneSlash from '~icons/ph/microphone-slash'
import SolidMicrophoneSlash from '~icons/ph/microphone-slash-fill'
import Palette from '~icons/ph/palette'
import SolidPalette from '~icons/ph/palette-fill'
import Pause from '~icons/ph/pause'
import SolidPause from '~icons/ph/pause-fill'
import Pencil from '~icons/ph/pencil'
import SolidPencil from '~icons/ph/pencil-fill'
import Phone from '~icons/ph/phone'
import PhoneDisconnect from '~icons/ph/phone-disconnect'
import SolidPhoneDisconnect from '~icons/ph/phone-disconnect-fill'
import SolidPhone from '~icons/ph/phone-fill'
import PhonePause from '~icons/ph/phone-pause'
import SolidPhonePause from '~icons/ph/phone-pause-fill'
import Play from '~icons/ph/play'
import SolidPlay from '~icons/ph/play-fill'
import Plus from '~icons/ph/plus'
import PlusCircle from '~icons/ph/plus-circle'
import SolidPlusCircle from '~icons/ph/plus-circle-fill'
import Smiley from '~icons/ph/smiley'
import SolidSmiley from '~icons/ph/smiley-fill'
import SpeakerHigh from '~icons/ph/speaker-high'
import SolidSpeakerHigh from '~icons/ph/speaker-high-fill'
import SpeakerX from '~icons/ph/speaker-x'
import SolidSpeakerX from '~icons/ph/speaker-x-fill'
import Trash from '~icons/ph/trash'
import SolidTrash from '~icons/ph/trash-fill'
import UploadSimple from '~icons/ph/upload-simple'
import User from '~icons/ph/user'
import SolidUser from '~icons/ph/user-fill'
import X from '~icons/ph/x'

/**
 * The two forms of one icon, kept together so that a screen can switch between them under a single
 * name. 'heart' has both, while 'check' has only an outline, and reading its `solid` gives
 * undefined. Code that wants the solid form therefore has to allow for its absence. A new entry
 * needs at least the outline, and its solid form, if it has one, must be imported separately.
 */
interface LineIcon {
  outline: Component
  /** Left out for icons that are only a stroke, with nothing to fill. */
  solid?: Component
}

/** The icons that screens ask for by name. */
export const lineIcons = new Map<string, LineIcon>([
  ['microphone', { outline: Microphone, solid: SolidMicrophone }],
  ['microphone-slash', { outline: MicrophoneSlash, solid: SolidMicrophoneSlash }],
  ['play', { outline: Play, solid: SolidPlay }],
  ['pause', { outline: Pause, solid: SolidPause }],
  ['speaker-high', { outline: SpeakerHigh, solid: SolidSpeakerHigh }],
  ['speaker-x', { outline: SpeakerX, solid: SolidSpeakerX }],
  ['download-simple', { outline: DownloadSimple }],
  ['upload-simple', { outline: UploadSimple }],
  ['magnifying-glass', { outline: MagnifyingGlass, solid: SolidMagnifyingGlass }],
  ['user', { outline: User, solid: SolidUser }],
  ['book-open', { outline: BookOpen, solid: SolidBookOpen }],
  ['gift', { outline: Gift, solid: SolidGift }],
  ['palette', { outline: Palette, solid: SolidPalette }],
  ['trash', { outline: Trash, solid: SolidTrash }],
  ['flame', { outline: Flame, solid: SolidFlame }],
  ['clock', { outline: Clock, solid: SolidClock }],
  ['caret-left', { outline: CaretLeft }],
  ['caret-right', { outline: CaretRight }],
  ['caret-down', { outline: CaretDown }],
  ['check', { outline: Check }],
  ['phone', { outline: Phone, solid: SolidPhone }],
  ['phone-disconnect', { outline: PhoneDisconnect, solid: SolidPhoneDisconnect }],
  ['phone-pause', { outline: PhonePause, solid: SolidPhonePause }],
  ['lock', { outline: Lock, solid: SolidLock }],
  ['plus', { outline: Plus }],
  ['x', { outline: X }],
  ['smiley', { outline: Smiley, solid: SolidSmiley }],
  ['eye-slash', { outline: EyeSlash, solid: SolidEyeSlash }],
  ['keyboard', { outline: Keyboard, solid: SolidKeyboard }],
  ['arrow-up', { outline: ArrowUp }],
  ['gear', { outline: Gear, solid: SolidGear }],
  ['dots-three', { outline: DotsThree }],
  ['plus-circle', { outline: PlusCircle, solid: SolidPlusCircle }],
  ['heart', { outline: Heart, solid: SolidHeart }],
  ['chat-circle', { outline: ChatCircle, solid: SolidChatCircle }],
  ['chat-circle-dots', { outline: ChatCircleDots, solid: SolidChatCircleDots }],
  ['eye', { outline: Eye, solid: SolidEye }],
  ['pencil', { outline: Pencil, solid: SolidPencil }],
  ['arrow-left', { outline: ArrowLeft }],
])
