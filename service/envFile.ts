import { readFileSync } from 'node:fs'
import { parseEnv } from 'node:util'
import { WrongSetting } from './wrongSetting.ts'

const USUAL = '.env'

function textOf(file: string) {
  try {
    return readFileSync(file, 'utf8')
  } catch (failure) {
    const { code, message } = failure as NodeJS.ErrnoException
    if (file === USUAL && code === 'ENOENT') return ''
    throw new WrongSetting(`ENV_FILE must name a file that this program may read: ${message}`)
  }
}

/**
 * Adds the settings of `.env`, or of the file that `ENV_FILE` names; with a `prefix`, only those that begin with it.
 * What the environment sets already wins.
 */
export function loadEnvFile(environment: NodeJS.ProcessEnv, prefix = ''): NodeJS.ProcessEnv {
  const file = environment.ENV_FILE ?? USUAL
  if (!file) return environment
  // Some editors begin a file with a byte-order mark
  const text = textOf(file).trimStart()
  // UTF-16 read as UTF-8 is full of these
  if (text.includes('\0')) throw new WrongSetting(`The settings file ${file} must be saved as UTF-8.`)
  const settings = parseEnv(text) as NodeJS.ProcessEnv
  for (const [name, value] of Object.entries(settings))
    if (name.startsWith(prefix)) environment[name] ??= value
  return environment
}
