/** Settings of the process, each from one environment variable; the README lists them. */
export interface ServiceSettings {
  host: string
  port: number
  dataFolder: string
  firstUser: { phone: string; password: string }
  /** How long the built-in writer takes over its replies: 1 like a person, 0 not at all. */
  replyPace: number
  /** So many messages the first user finds in one conversation; for measurements only. */
  longConversation: number
  /** The parties outside, as the client reaches them: a path of this service or a web address. */
  cloudServiceBase: string
  mediaStorageBase: string
  weatherBase: string
  geocodingBase: string
}

const withoutEnd = (address: string) => address.replace(/\/+$/, '')

export function settingsFrom(environment: NodeJS.ProcessEnv): ServiceSettings {
  return {
    host: environment.HOST || '127.0.0.1',
    port: Number(environment.PORT || 8080),
    dataFolder: environment.DATA_DIR || 'data',
    firstUser: {
      phone: environment.FIRST_USER_PHONE || '13800000000',
      password: environment.FIRST_USER_PASSWORD || '',
    },
    replyPace: Number(environment.REPLY_PACE || 1),
    longConversation: Number(environment.SEED_LONG_CHAT || 0),
    cloudServiceBase: withoutEnd(environment.CLOUD_SERVICE_BASE || '/outside/cloud'),
    mediaStorageBase: withoutEnd(environment.MEDIA_STORAGE_BASE || '/outside/storage'),
    weatherBase: withoutEnd(environment.WEATHER_BASE || 'https://api.open-meteo.com'),
    geocodingBase: withoutEnd(environment.GEOCODING_BASE || 'https://api.bigdatacloud.net'),
  }
}
