// Draws the system's own pictures from the sketches beside this file: node tools/art/draw.mjs [name …]
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { chromium } from '@playwright/test'
import { findChromium } from '../ready.mjs'

const path = (/** @type {string} */ relative) => fileURLToPath(new URL(relative, import.meta.url))
const wanted = process.argv.slice(2)

const [width, height] = [720, 540]

/** Paper, an unsteady pen and washes that run a little: the classes `pen`, `wash`, `dusk` and `glow`. */
const frame = readFileSync(path('frame.svg'), 'utf8')

/** Runs in the browser. */
const toWebp = `async ({ svg, width, height }) => {
  const picture = new Image()
  picture.src = 'data:image/svg+xml;charset=utf-8,' + encodeURIComponent(svg)
  await picture.decode()
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d').drawImage(picture, 0, 0, width, height)
  return canvas.toDataURL('image/webp', 0.78)
}`

const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage()
for (const file of readdirSync(path('pictures'))) {
  const name = file.replace('.svg', '')
  if (wanted.length && !wanted.includes(name)) continue
  const svg = frame
    .replace('<!-- sketch -->', readFileSync(path(`pictures/${file}`), 'utf8'))
    .replace(
      /viewBox="[^"]+" width="\d+" height="\d+"/,
      `viewBox="0 0 ${width} ${height}" width="${width}" height="${height}"`,
    )
  const data = String(await page.evaluate(`(${toWebp})(${JSON.stringify({ svg, width, height })})`))
  writeFileSync(path(`../../client/public/pictures/${name}.webp`), data.split(',')[1] ?? '', 'base64')
}
await browser.close()
