import {
  layerOfRoot,
  offered,
  openToAllLayers,
  routeTables,
  serviceAssembly,
  serviceLayers,
} from './rules.mjs'

/** @param {string} path @param {string[]} beginnings */
const isAmong = (path, beginnings) => beginnings.some((beginning) => path.startsWith(beginning))

/** "kit/" for "kit/ui/Button.vue"; empty for a file that lies in no folder. @param {string} path */
const folderOf = (path) => path.slice(0, path.indexOf('/') + 1)

/** Tests and their support put the layers together as the running program does. @param {string} path */
const isForTests = (path) => /\.test\.ts$|(^|\/)(testing\/|testService\.ts$)/.test(path)

/** @param {string} from @param {string} to */
function inClient(from, to) {
  if (folderOf(from) === folderOf(to) || folderOf(to) === 'kit/') return undefined
  if (folderOf(from) === 'kit/') return 'The kit knows nothing of the rest.'
  if (folderOf(to) === 'shell/') return undefined
  if (folderOf(from) !== 'shell/')
    return isAmong(to, offered) ? undefined : 'Its subsystem does not offer this module.'
  const isKnown = isAmong(from, routeTables) || to.startsWith('*')
  return isKnown ? undefined : 'The shell knows screens only through routes and overlays.'
}

/** @param {string} from @param {string} to */
function inService(from, to) {
  if (serviceAssembly.includes(from)) return undefined
  if (serviceAssembly.includes(to)) return 'Only the start of the service knows this file.'
  if (folderOf(to) === '' || isAmong(to, openToAllLayers)) return undefined
  const own = serviceLayers.indexOf(folderOf(from) || layerOfRoot)
  const other = serviceLayers.indexOf(folderOf(to))
  if (own === -1 || other === -1) return 'A new folder needs its place among the layers.'
  return other <= own ? undefined : 'A layer of the service knows only those below it.'
}

/**
 * The offered module of the client that an import from another subsystem makes use of.
 * @param {string} from @param {string} to
 */
export function offerUsed(from, to) {
  if (isForTests(from) || folderOf(from.replace('client/', '')) === folderOf(to.replace('client/', '')))
    return
  return offered.find((offer) => to.startsWith(`client/${offer}`))
}

/**
 * Why the file `from` may not import `to`, both as paths from the repository's root; undefined when it may.
 * @param {string} from @param {string} to
 */
export function objection(from, to) {
  const program = folderOf(from)
  if (folderOf(to) === 'contract/' || to === 'package.json') return undefined
  if (program === 'contract/') return 'The contract stands alone.'
  if (program !== folderOf(to)) {
    return isForTests(from) && folderOf(to) === 'tools/'
      ? undefined
      : 'Client and service share only the contract.'
  }
  if (isForTests(from)) return undefined
  const judge = program === 'client/' ? inClient : inService
  return judge(from.slice(program.length), to.slice(program.length))
}

/**
 * The relative paths that a source imports: values, types, on demand, by a glob or as a style sheet.
 * @param {string} source
 */
export const importsIn = (source) =>
  [...source.matchAll(/\b(?:from|import|import\.meta\.glob(?:<.*>)?)[\s([]*['"`](\.\.?\/[^'"`]*)/g)].map(
    ([, path = '']) => path,
  )
