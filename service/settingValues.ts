import { WrongSetting } from './wrongSetting.ts'

/**
 * Readers for settings: each gives `usual` for one that isn't set, and refuses a value it can't understand. The refusal
 * doesn't repeat the value, since somebody may have put a key into the wrong line.
 */
export function settingValues(environment: NodeJS.ProcessEnv) {
  function read<Value, Usual>(
    name: string,
    usual: Usual,
    wanted: string,
    parse: (given: string) => Value | undefined,
  ): Value | Usual {
    const given = environment[name]?.trim()
    if (!given) return usual
    const value = parse(given)
    if (value === undefined) throw new WrongSetting(`${name} must be ${wanted}.`)
    return value
  }

  return {
    wholeNumber: <Usual extends number | undefined>(
      name: string,
      usual: Usual,
      [least, most]: [least: number, most: number],
    ): number | Usual =>
      read(name, usual, `a whole number from ${least} to ${most}`, (given) =>
        /^\d+$/.test(given) && +given >= least && +given <= most ? +given : undefined,
      ),
    amount: (name: string, usual: number) =>
      read(name, usual, 'a number like 0.5 or 2', (given) =>
        /^\d*\.?\d+$/.test(given) ? +given : undefined,
      ),
    isOn: (name: string, usual: boolean) =>
      read(name, usual, '1 for on or 0 for off', (given) => ({ 1: true, 0: false })[given]),
    /** One that usually is a path of this service may be another path. */
    address: (name: string, usual = '') =>
      read(name, usual, 'an address that begins with http:// or https://', (given) => {
        const isPath = usual.startsWith('/') && given.startsWith('/')
        return isPath || (/^https?:\/\//i.test(given) && URL.canParse(given)) ? given : undefined
      }),
  }
}
