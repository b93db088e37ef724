/*
 * Gives the client its emoji pictures as static files, from lists that map an address to the emoji
 * to draw. In a build all listed pictures are drawn and emitted as assets. The dev server draws a
 * picture at each request for it and keeps only the list between requests, until a source file
 * changes. Both ways read the lists with `listedPictures` and draw with `draw`.
 */
import { readdirSync } from 'node:fs'
import { extname, join } from 'node:path'
import { type Plugin, runnerImport } from 'vite'
import type { EmojiPicture, EmojiPictures } from '../../contract/chat/emojiPictures.ts'
import { drawEmoji, pictureTypes } from './emojiPictures.ts'

/** Everything that the `*.pictures.ts` files below the folders list. */
async function listedPictures(folders: string[]): Promise<Map<string, EmojiPicture>> {
  const files = folders.flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((name) => name.endsWith('.pictures.ts'))
      .map((name) => join(folder, name)),
  )
  const lists = await Promise.all(files.map((file) => runnerImport<{ default: EmojiPictures }>(file)))
  // If two lists name the same address, the later one wins.
  return new Map(lists.flatMap(({ module }) => Object.entries(module.default)))
}

const draw = (address: string, picture: EmojiPicture) =>
  drawEmoji(address, picture).catch((cause: Error) => {
    // The address shows which entry of a list is to blame; the cause keeps the first error's
    // stack.
    throw new Error(`${address}: ${cause.message}`, { cause })
  })

/** Makes the listed emoji pictures static files of the client: written in a build, drawn on request in dev. */
export function emojiPictures(folders: string[]): Plugin {
  return {
    name: 'emoji-pictures',
    apply: (_config, { mode }) => mode !== 'test',
    applyToEnvironment: ({ name }) => name === 'client',

    async generateBundle() {
      const files = Array.from(await listedPictures(folders), async ([address, picture]) => {
        // Asset names are relative to the output folder, so the address loses its leading slash.
        this.emitFile({
          type: 'asset',
          fileName: address.slice(1),
          originalFileName: 'node_modules/@iconify-json/fluent-emoji-flat/icons.json', // For its licence text
          source: await draw(address, picture),
        })
      })
      // Waiting here makes a picture that can't be drawn fail the build.
      await Promise.all(files)
    },

    configureServer(server) {
      let listed: ReturnType<typeof listedPictures> | undefined
      // A list may be derived from any other source file
      server.watcher.add(folders).on('all', (_event, file) => {
        if (/\.(ts|json)$/.test(file)) listed = undefined
      })
      async function fileAt(path: string) {
        // The promise is kept, not its result, so requests that arrive together share one reading
        // of the lists.
        listed ??= listedPictures(folders)
        const address = decodeURIComponent(path)
        const picture = (await listed).get(address)
        return picture === undefined ? undefined : draw(address, picture)
      }
      server.middlewares.use(async (request, response, next) => {
        const [path = ''] = (request.url ?? '').split('?')
        const type = pictureTypes[extname(path)]
        // Other requests go on at once, without waiting for the lists to be read.
        if (!type || path.startsWith('/api/')) return next()
        try {
          const file = await fileAt(path)
          if (file) response.setHeader('content-type', type).end(file)
          else next()
        } catch (failure) {
          next(failure)
        }
      })
    },
  }
}
