// How the client is cut into files, and what each screen then weighs. `node tools/sizes.mjs` prints the result.
import { writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import { normalizePath, type Plugin, type Rolldown } from 'vite'

const source = (path: string) => normalizePath(fileURLToPath(new URL(`../client/${path}`, import.meta.url)))

const MAIN = source('shell/main.ts')
const LOGIN = source('shell/login/LoginPage.vue')
const SIGNED_IN = source('shell/app/signedIn.ts')
const ROUTES = source('shell/routes.ts')
const HOME = source('home/HomePage.vue')
const SKILL_CHAT = source('conversation/ChatView.vue')
const PRIVATE_CHAT = source('private_chat/PrivateChat.vue')
const OTHER_CHATS = [PRIVATE_CHAT, source('agents/AgentPage.vue')]
/** What knows no feature: the kit, icons, the scrolling message list and the text box. */
const isBasic = (id: string) => /\/client\/kit\/|~icons\/|\/chatkit\/(window|input)\//.test(id)

/** The starting points and everything that `next` leads to from them. */
function reachable<T>(starts: T[], next: (from: T) => T[]): Set<T> {
  const found = new Set(starts)
  for (const one of found) for (const other of next(one)) found.add(other)
  return found
}

/**
 * Groups modules into chunks. By default the bundler makes a file of every shared module, and dozens of tiny files
 * compress badly, so start-up, login page, frame and home get one file each. A module that is also used where its group
 * isn't needed stays out of it, or it would pull in the whole file: `base` is what other HTML pages share with
 * start-up, and `forms` what screens share with the login page. Each file costs about half a millisecond and a
 * conversation must open fast, so its shared code is in four: `basics` and `common` (shared with any screen), `chatkit`
 * (with the private chat) and `chatExtras` (with the other chats' lazy parts).
 */
export function chunkGroups(pages: string[]): Rolldown.CodeSplittingOptions {
  function groupFinder(graph: Rolldown.ChunkingContext) {
    const imports = (id: string) => graph.getModuleInfo(id)?.importedIds ?? []
    const lazyImports = (id: string) => graph.getModuleInfo(id)?.dynamicallyImportedIds ?? []
    const neededBy = (id: string) => reachable([id], imports)
    const usedBy = (ids: string[], except: string[] = []) =>
      reachable(ids, (id) => [...imports(id), ...lazyImports(id)].filter((next) => !except.includes(next)))

    const start = neededBy(MAIN)
    const login = neededBy(LOGIN)
    const frame = neededBy(SIGNED_IN)
    const home = neededBy(HOME)
    const inOtherPages = usedBy(pages.map(normalizePath), [MAIN])
    // The game pages have no framework, so what they share with the start must not lie in one file with it
    const inGames = usedBy(pages.map(normalizePath).filter((page) => page.startsWith(source('pages/games/'))))
    const withoutLogin = usedBy([MAIN], [SIGNED_IN, ROUTES])
    const pastLoginPage = usedBy([MAIN], [LOGIN])
    const skillChat = neededBy(SKILL_CHAT)
    const privateChat = neededBy(PRIVATE_CHAT)
    const otherChats = usedBy(OTHER_CHATS, [ROUTES, SIGNED_IN])
    const otherScreens = reachable(
      lazyImports(ROUTES).filter((id) => id !== SKILL_CHAT && !OTHER_CHATS.includes(id)),
      imports,
    )

    return (id: string) => {
      if (start.has(id) && inGames.has(id)) return 'plain'
      if (start.has(id)) return inOtherPages.has(id) ? 'base' : 'start'
      if (inOtherPages.has(id)) return null
      if (login.has(id)) return pastLoginPage.has(id) ? 'forms' : 'login'
      if (withoutLogin.has(id)) return null
      if (frame.has(id)) return 'frame'
      if (home.has(id)) return 'home'
      if (!skillChat.has(id)) return null
      if (otherScreens.has(id)) return isBasic(id) ? 'basics' : 'common'
      if (privateChat.has(id)) return 'chatkit'
      return otherChats.has(id) ? 'chatExtras' : null
    }
  }

  let groupOf: ReturnType<typeof groupFinder> | undefined
  function name(id: string, graph: Rolldown.ChunkingContext) {
    groupOf ??= groupFinder(graph)
    return groupOf(id)
  }
  return { includeDependenciesRecursively: false, groups: [{ debugName: 'first screens', name }] }
}

/** Writes down the scripts, with their gzipped bytes, of the login page, of home, and of each screen on top of home. */
export function recordSizes(file: string): Plugin {
  return {
    name: 'record-sizes',
    applyToEnvironment: ({ name }) => name === 'client',
    writeBundle(_options, bundle) {
      const chunks = Object.values(bundle).filter((output) => output.type === 'chunk')
      const chunkOf = (id: string) =>
        chunks.find(({ facadeModuleId }) => facadeModuleId === id) ??
        chunks.find(({ moduleIds }) => moduleIds.includes(id)) ??
        this.error(`${id} is in no file of the build`)
      const neededBy = (...ids: string[]) => [
        ...reachable(ids.map(chunkOf), ({ imports }) =>
          chunks.filter(({ fileName }) => imports.includes(fileName)),
        ),
      ]
      const bytes = new Map(chunks.map((chunk) => [chunk, gzipSync(chunk.code).length]))
      const listed = (some: Rolldown.OutputChunk[]) =>
        Object.fromEntries(some.map((chunk) => [chunk.fileName, bytes.get(chunk)]))

      const home = neededBy(MAIN, SIGNED_IN, HOME)
      const screens = (this.getModuleInfo(ROUTES)?.dynamicallyImportedIds ?? [])
        .filter((id) => id !== HOME)
        .map((id) => [
          id.slice(source('').length),
          listed(neededBy(id).filter((chunk) => !home.includes(chunk))),
        ])
      const games = chunks
        .flatMap(({ facadeModuleId: id }) => (id?.startsWith(source('pages/games/')) ? [id] : []))
        .map((id) => [id.slice(source('pages/').length), listed(neededBy(id))])
      const sizes = {
        login: listed(neededBy(MAIN, LOGIN)),
        home: listed(home),
        screens: Object.fromEntries(screens),
        games: Object.fromEntries(games),
      }
      writeFileSync(file, JSON.stringify(sizes, null, 2))
    },
  }
}
