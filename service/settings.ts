/** Settings of the process, each from one environment variable; the README lists them. */
export interface ServiceSettings {
  host: string
  port: number
  dataFolder: string
}

export function settingsFrom(environment: NodeJS.ProcessEnv): ServiceSettings {
  return {
    host: environment.HOST || '127.0.0.1',
    port: Number(environment.PORT || 8080),
    dataFolder: environment.DATA_DIR || 'data',
  }
}
