/*
 * Turns the files that went into the client build into one text of licence notices. The plugin
 * gathers file names from the finished bundle, `noticesFor` reduces them to package names, and
 * `noticeOf` reads each package's folder. A package with neither a licence file nor an entry in
 * `holders` throws, which stops the build.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

const path = (relative: string) => fileURLToPath(new URL(relative, import.meta.url))

/** Who holds the rights in packages that name a licence but don't bring its text. */
const holders: Record<string, string> = {
  '@iconify-json/fluent-emoji-flat': 'Microsoft Corporation',
  '@iconify-json/ph': 'Phosphor Icons',
  '@ricky0123/vad-web': 'ricky0123 and contributors, https://github.com/ricky0123/vad',
  'onnxruntime-common': 'Microsoft Corporation',
  'onnxruntime-web': `Microsoft Corporation

ONNX Runtime contains further libraries, whose notices stand at
https://github.com/microsoft/onnxruntime/blob/main/ThirdPartyNotices.txt`,
}

/**
 * The replacement is a function so that a `$` in a holder's name stays literal.
 */
const standardText = (licence: string, holder: string) =>
  readFileSync(path(`${licence}.txt`), 'utf8').replace('HOLDER', () => holder)

function noticeOf(name: string): [title: string, text: string] {
  const folder = path(`../../node_modules/${name}`)
  const { version, license } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  const file = readdirSync(folder).find((one) => /^licen[cs]e/i.test(one))
  const holder = holders[name]
  if (!file && !holder) throw new Error(`${name} brings no licence text: name its holder in tools/notices`)
  // The package's own file wins over `holders`. Otherwise `license` must match the name of a text
  // beside this module, or reading it throws.
  const text = file ? readFileSync(join(folder, file), 'utf8') : standardText(license, holder ?? '')
  return [`${name} ${version}, ${license}`, text.trim()]
}

/** The licence texts of all packages that these files come from. */
export function noticesFor(files: string[]): string {
  const names = files.flatMap((file) => {
    const icons = /~icons\/([\w-]+)\//.exec(file)?.[1]
    if (icons) return `@iconify-json/${icons}`
    // Backslashes become slashes first, so `C:\vu\node_modules\three\build\three.module.js` gives
    // `three`. A scope stays part of the name, and the empty array makes `flatMap` drop files
    // outside `node_modules`.
    return /.*\bnode_modules\/((?:@[^/]+\/)?[^/]+)/.exec(file.replaceAll('\\', '/'))?.[1] ?? []
  })
  const notices = [...new Set(names)].sort().map(noticeOf)
  // The model gets a notice of its own, besides that of the package that brings it.
  if (files.some((file) => /silero_vad\w*\.onnx$/.test(file)))
    notices.push(["Silero VAD, the speech detector's model, MIT", standardText('MIT', 'Silero Team').trim()])
  // Packages of one family share a text
  const titles = new Map<string, string[]>()
  // Keyed by the text, so equal licences are printed once beneath all their titles.
  for (const [title, text] of notices) titles.set(text, [...(titles.get(text) ?? []), title])
  const parts = Array.from(titles, ([text, these]) => `${these.join('\n')}\n\n${text}\n`)
  return ['This application contains the following works of others.\n', ...parts].join(
    `\n${'-'.repeat(80)}\n\n`,
  )
}

/** Writes `notices.txt` beside the built client. What a build ships is read from the build itself. */
export function writeNotices(): Plugin {
  return {
    name: 'write-notices',
    applyToEnvironment: ({ name }) => name === 'client',
    writeBundle({ dir = '' }, bundle) {
      // Chunks list the modules bundled into them, while assets such as the `.onnx` model are
      // known by their original file names.
      const files = Object.values(bundle).flatMap((output) =>
        output.type === 'chunk' ? output.moduleIds : output.originalFileNames,
      )
      writeFileSync(join(dir, 'notices.txt'), noticesFor(files))
    },
  }
}
