import { existsSync, readFileSync } from 'node:fs'
import { parseEnv } from 'node:util'

/**
 * Adds the settings of `.env`, or of the file that `ENV_FILE` names; with a `prefix`, only those that begin with it.
 * What the environment sets already wins.
 */
export function loadEnvFile(environment: NodeJS.ProcessEnv, prefix = ''): NodeJS.ProcessEnv {
  const file = environment.ENV_FILE ?? '.env'
  if (!existsSync(file)) return environment
  // Some editors begin a file with a byte-order mark
  const settings = parseEnv(readFileSync(file, 'utf8').trimStart()) as NodeJS.ProcessEnv
  for (const [name, value] of Object.entries(settings))
    if (name.startsWith(prefix)) environment[name] ??= value
  return environment
}
