/*
 * Turns a subject into a picture in three steps: looksOf settles every feature, the DiceBear set
 * and the scenery draw them as SVG, and sharp renders that as WebP. The clothes can't simply go on
 * top, because hair has to fall over them. So the eyes get a marker colour, which shows where to
 * cut the figure open and insert the clothes.
 */
import { createAvatar } from '@dicebear/core'
import * as lorelei from '@dicebear/lorelei'
import { type Looks, looksOf, type PortraitSubject } from './looks.ts'
import { drawBackground, FRAME, INK, outfits } from './scenery.ts'

const DEFAULT_SIZE = 768

/** The set draws the eyes right after the skin and before the front hair. That is where clothes belong. */
const EYES_MARK = '#010203'

/**
 * The library picks from a list of names, so a list of one leaves it no choice: 2 becomes
 * "variant02".
 */
const variant = (number: number, family = 'variant') => [`${family}${String(number).padStart(2, '0')}`]
const colour = (hex: string) => [hex.slice(1)]

function figureOf(looks: Looks): string {
  // Probabilities of 0 or 100 leave nothing to chance either. Without glasses the variant falls
  // back to 1, but is not drawn.
  const options = {
    head: variant(looks.head),
    hair: variant(looks.hair),
    eyes: variant(looks.eyes),
    eyebrows: variant(looks.eyebrows),
    nose: variant(looks.nose),
    mouth: variant(looks.mouth, 'happy'),
    glasses: variant(looks.glasses || 1),
    glassesProbability: looks.glasses ? 100 : 0,
    earrings: variant(1),
    earringsProbability: looks.earrings ? 100 : 0,
    frecklesProbability: looks.freckles ? 100 : 0,
    beardProbability: 0,
    hairAccessoriesProbability: 0,
    hairColor: colour(looks.hairColour),
    skinColor: colour(looks.skinColour),
    eyesColor: colour(EYES_MARK),
    mouthColor: colour('#8c4a42'),
    frecklesColor: colour('#c98d6b'),
    earringsColor: colour('#c99a3f'),
  } as lorelei.Options
  const svg = createAvatar(lorelei, options).toString()
  const cheeks =
    '<g fill="#ec8b7c" opacity=".26"><ellipse cx="440" cy="560" rx="52" ry="30"/><ellipse cx="682" cy="545" rx="26" ry="26"/></g>'
  // The set shifts its drawing on the grid; this undoes it
  const additions = `<g transform="translate(-10 60)">${outfits[looks.outfit](looks.outfitColour)}${cheeks}</g>`
  const figure = svg.slice(svg.indexOf('<g transform'), svg.lastIndexOf('</g>'))
  // Steps back from the first marker to the start of its tag, so that the insertion falls between
  // two elements.
  const eyes = figure.lastIndexOf('<', figure.indexOf(EYES_MARK))
  // The closing quote in the pattern keeps longer colours that merely begin with 000 intact. The
  // marker turns into ink here, too.
  return (figure.slice(0, eyes) + additions + figure.slice(eyes)).replace(
    /#(?:000|000000|010203)"/g,
    `${INK}"`,
  )
}

/** A square head-and-shoulders portrait. None of the subject's text gets into the markup. */
export function portraitSvg(subject: PortraitSubject, size = DEFAULT_SIZE): string {
  const looks = looksOf(subject)
  const frame = `width="${size}" height="${size}" viewBox="${FRAME.x} ${FRAME.y} ${FRAME.side} ${FRAME.side}"`
  return `<svg xmlns="http://www.w3.org/2000/svg" ${frame} fill="none">${drawBackground(looks.background, looks.pattern)}${figureOf(looks)}</svg>`
}

/** The same portrait as WebP. */
export async function drawPortrait(subject: PortraitSubject, size = DEFAULT_SIZE): Promise<Uint8Array> {
  // Loaded on the first drawing, so callers who want only the SVG don't load sharp.
  const { default: sharp } = await import('sharp')
  return sharp(Buffer.from(portraitSvg(subject, size)))
    .webp({ quality: 90, smartSubsample: true, effort: 2 })
    .toBuffer()
}
