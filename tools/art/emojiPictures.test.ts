/*
 * Draws real pictures to pin down how emoji and picture names find the same drawing, how the
 * address decides the format, and what happens to an unknown name.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { drawEmoji } from './emojiPictures.ts'

test.each([
  ['❤️', 'red-heart'],
  ['❤', 'red-heart'],
  ['👩‍🍳', 'woman-cook'],
  ['1️⃣', 'keycap-1'],
])('%s is the picture %s', async (emoji, name) => {
  expect(await drawEmoji('/a.svg', emoji)).toEqual(await drawEmoji('/a.svg', name))
})

test.each(['png', 'webp'])('an address ending in .%s gets that format', async (format) => {
  const file = await drawEmoji(`/a.${format}`, { emoji: '🍜', size: 96, background: '#fed' })
  // The format is read back from the drawn bytes, not from the address.
  expect(await sharp(file).metadata()).toMatchObject({ format, width: 96, height: 96 })
})

test('an unknown picture is an error, not an empty file', async () => {
  await expect(drawEmoji('/a.svg', 'no-such-thing')).rejects.toThrow('no-such-thing')
})
