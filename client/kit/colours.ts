/** Red, green and blue (0 to 255) of six hexadecimal digits, with or without "#". */
export function channelsOf(colour: string): [number, number, number] | undefined {
  const digits = /^#?([\da-f]{6})$/i.exec(colour.trim())?.[1]
  if (!digits) return undefined
  const value = Number.parseInt(digits, 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}

/** "#rrggbb" of red, green and blue (0 to 255). */
export const hexOf = (channels: number[]) =>
  `#${channels.map((channel) => Math.round(channel).toString(16).padStart(2, '0')).join('')}`

/** How light a colour looks, from 0 to 1; undefined when it isn't six hexadecimal digits. */
export function brightnessOf(colour: string): number | undefined {
  const channels = channelsOf(colour)
  return channels && (0.299 * channels[0] + 0.587 * channels[1] + 0.114 * channels[2]) / 255
}
