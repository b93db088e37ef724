/*
 * Holds the picture paths of the still previews and formats their date line.
 */
import { formatTime, type Moment } from '../../../kit/time.ts'

/** Drawn by tools/art/widgets.mjs. */
export const pictures = {
  CAT: '/widgets/cat.png',
  ORANGE: '/widgets/orange.png',
  MONSTER: '/widgets/monster.png',
  FISH: '/widgets/fish.png',
  PAINT: '/widgets/paint.png',
  CORGI: '/widgets/corgi.png',
  WHEEL: '/widgets/wheel.gif',
}

/**
 * Without an argument it takes the moment of the call.
 */
export const nowText = (moment: Moment = Date.now()) => formatTime(moment, 'M月D日 周W')
