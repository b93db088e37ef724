/*
 * Feeds plain inputs to `lookOf` and compares the parts of the result that are easiest to get
 * wrong. The first table varies theme, hour, picture and bar wishes, and checks page colour, dark
 * flag and status bar together. The second varies only the chat background and checks the CSS
 * image made from it.
 */
import { expect, test } from 'vitest'
import { type LookInput, lookOf } from './look.ts'
import { defaultTheme, type ThemeRecord, themePresets } from './presets.ts'

/**
 * A misspelt id silently yields the default theme, so it shows up as a wrong page colour and not
 * as a missing preset.
 */
const theme = (id: string) => themePresets.find((preset) => preset.id === id) ?? defaultTheme
/**
 * The id has to be 'custom', because `lookOf` weighs the text colour for that id alone. '#eeeeee'
 * weighs 238, above the limit of 180, and makes the theme dark; '#333333' weighs 51.
 */
const custom = (ink: string): ThemeRecord => ({
  id: 'custom',
  name: '自定义',
  emoji: '🎨',
  vars: { '--bg': '#fff3e0', '--text-primary': ink },
})

test.each<[string, LookInput, { page: string; isDark: boolean; status: string }]>([
  [
    'a light theme gives way to the night',
    { theme: theme('sakura'), mode: 'night' },
    { page: '#0B0D0B', isDark: true, status: '#0B0D0B' },
  ],
  [
    'behind a picture of the user it stays as it is',
    { theme: theme('sakura'), mode: 'night', picture: '/sea.png' },
    { page: '#ffe4e9', isDark: false, status: '#ffffff' },
  ],
  [
    'a dark theme keeps its colours by day',
    { theme: theme('galaxy'), mode: 'day' },
    { page: '#101026', isDark: false, status: '#0B0D0B' },
  ],
  [
    'moonlight is dark at any hour',
    { theme: theme('moonlight'), mode: 'day' },
    { page: '#1a1a2e', isDark: true, status: '#0B0D0B' },
  ],
  [
    'an own theme with light text is a dark one',
    { theme: custom('#eeeeee'), mode: 'day' },
    { page: '#fff3e0', isDark: true, status: '#ffffff' },
  ],
  [
    'an own theme with dark text is a light one',
    { theme: custom('#333333'), mode: 'day' },
    { page: '#fff3e0', isDark: false, status: '#ffffff' },
  ],
  [
    'a page can ask for dark bars',
    { theme: defaultTheme, mode: 'day', darkBars: true },
    { page: '#ffffff', isDark: false, status: '#0B0D0B' },
  ],
  [
    'a page can ask for bars in its own colour',
    { theme: defaultTheme, mode: 'day', darkBars: true, barColour: '#F4EFE3' },
    { page: '#ffffff', isDark: false, status: '#F4EFE3' },
  ],
])('%s', (_case, input, { page, isDark, status }) => {
  const look = lookOf(input)
  expect(look.variables['--bg']).toBe(page)
  // Decided apart from the bars: galaxy by day isn't dark, yet its page begins with '#1' and so
  // gets dark bars.
  expect(look.isDark).toBe(isDark)
  expect(look.bars.status).toBe(status)
})

test.each([
  ['radial-gradient(#fff, #000)', 'radial-gradient(#fff, #000)'],
  ['/pictures/sea.png', 'url(/pictures/sea.png)'],
  ['/a.png) no-repeat; --bg: red', 'url(/a.png%29%20no-repeat;%20--bg:%20red)'],
  ['javascript:alert(1)', 'none'],
  [undefined, 'none'],
])('the chat background %s is drawn as %s', (chatBackground, drawn) => {
  const { variables } = lookOf({ theme: defaultTheme, mode: 'day', chatBackground })
  expect(variables['--chat-bg-image']).toBe(drawn)
})
