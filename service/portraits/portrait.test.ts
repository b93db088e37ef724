/*
 * Checks portraits at three stages: the looks chosen from seed and words, the SVG text, and the
 * pixels of the finished WebP.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { looksOf } from './looks.ts'
import { drawPortrait, portraitSvg } from './portrait.ts'

test('a seed always gives the same portrait, and fifty seeds give fifty', () => {
  const crowd = () => Array.from({ length: 50 }, (_, n) => portraitSvg({ seed: `role-${n}` }))
  expect(crowd()).toEqual(crowd())
  expect(new Set(crowd()).size).toBe(50)
})

test('appearance words change what they name and keep the face', () => {
  const plain = looksOf({ seed: 'a', gender: '女' })
  const described = looksOf({ seed: 'a', gender: '女', appearance: '白衬衫黑色长发，戴眼镜' })
  expect(described).toMatchObject({ outfit: 'shirt', outfitColour: '#f1ebdf', hairColour: '#332e33' })
  expect(described.glasses).not.toBe(0)
  // These features are drawn after the hair, so they match only if words use up as many random
  // numbers as no words do.
  expect(described).toMatchObject({ eyes: plain.eyes, mouth: plain.mouth, background: plain.background })
})

test('a portrait has the wanted size and shoulders down to its lower edge', async () => {
  const file = await drawPortrait(
    { seed: '"><script>', looks: { outfit: 'sweater', outfitColour: '#ff0000' } },
    100,
  )
  expect(await sharp(file).metadata()).toMatchObject({ format: 'webp', width: 100, height: 100 })
  // At 100 pixels each one covers 11.6 grid units, so this one lies near x 490, y 1127, inside the
  // torso. WebP is lossy, hence limits instead of exact values.
  const [red, green] = await sharp(file).extract({ left: 50, top: 98, width: 1, height: 1 }).raw().toBuffer()
  expect(red).toBeGreaterThan(220)
  expect(green).toBeLessThan(40)
})
