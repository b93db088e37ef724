export type EngineKind = 'text' | 'vision' | 'picture' | 'speech' | 'recognition'

/** A model at an OpenAI-style address. */
export interface Endpoint {
  base_url: string
  model_id: string
  api_key?: string
  context_length?: number
  max_output?: number
  temperature?: number
}

/** Settings of the process, each from one environment variable; the README lists them. */
export interface ServiceSettings {
  host: string
  port: number
  /** The origin at which people reach the service through a proxy; empty when they come straight to it. */
  publicOrigin: string
  dataFolder: string
  /** Where the key that encrypts the model keys lies, if not in the data folder. */
  keyFile: string | undefined
  /** Stands for the cloud: where the encrypted backups lie. */
  backupFolder: string
  firstUser: { phone: string; password: string }
  /** The login of the developer console. */
  developer: { account: string; password: string }
  /** Where newer versions are announced; empty for no updates. */
  appManifestUrl: string
  frontendManifestUrl: string
  /** The models of accounts that name none of their own. */
  models: Record<EngineKind, Endpoint | undefined>
  /** The speech model's voice for characters whose own it doesn't know. */
  speechVoice: string
  /** The carrier's stand-in believes every token, so anybody could open accounts with it: off unless asked for. */
  oneTapLogin: boolean
  /** The payment stand-in hands out credits for nothing: on the network it is off unless asked for. */
  paymentStandIn: boolean
  /** Verification codes sent in an hour, over all phone numbers and e-mail addresses. */
  codesPerHour: number
  /** How long the built-in writer takes over its replies: 1 like a person, 0 not at all. */
  replyPace: number
  /** How many messages to seed in one conversation of the first user; for benchmarks only. */
  longConversation: number
  /** The same for the lines of the first user's ledger. */
  longLedger: number
  /** For the benchmarks: a first start fills the plaza up to this many roles. */
  longPlaza: number
  /** So many older posts in the first user's moments feed, for measurements. */
  longFeed: number
  /** The parties outside, as the client reaches them: a path of this service or a web address. */
  cloudServiceBase: string
  mediaStorageBase: string
  weatherBase: string
  stockMusicBase: string
  geocodingBase: string
  /** The public music catalogues, which the service asks itself; empty when switched off. */
  musicBases: Record<'itunes' | 'audius' | 'radio', string>
}

const isLoopback = (host: string) => /^(localhost|::1|127(\.\d{1,3}){3})$/i.test(host)

function publicOriginFrom(address: string | undefined) {
  if (!address) return ''
  if (!/^https?:\/\/[^/?#]+\/?$/i.test(address) || !URL.canParse(address))
    throw new Error(`PUBLIC_URL=${address} is no address like https://vu.example.com`)
  return new URL(address).origin
}

const withoutEnd = (address: string) => address.replace(/(?<!\/)\/+$/, '')

/** Below this no persona has room beside a conversation. */
export const SMALLEST_CONTEXT = 2048

/** The window of the chat model in tokens; NaN for a value that is no such number. */
function contextFrom({ MODEL_CONTEXT }: NodeJS.ProcessEnv): number | undefined {
  if (!MODEL_CONTEXT) return
  const tokens = Number(MODEL_CONTEXT)
  return Number.isSafeInteger(tokens) && tokens >= SMALLEST_CONTEXT ? tokens : Number.NaN
}

function modelsFrom(environment: NodeJS.ProcessEnv): ServiceSettings['models'] {
  const { MODEL_BASE_URL, MODEL_KEY, SPEECH_BASE_URL, SPEECH_KEY } = environment
  const main = { base_url: MODEL_BASE_URL, api_key: MODEL_KEY }
  const text = { ...main, context_length: contextFrom(environment) }
  // The main key never goes to another address
  const speech = SPEECH_BASE_URL ? { base_url: SPEECH_BASE_URL, api_key: SPEECH_KEY } : main
  const at = ({ base_url, ...rest }: Partial<Endpoint>, model_id?: string) =>
    base_url && model_id ? { base_url, ...rest, model_id } : undefined
  return {
    text: at(text, environment.MODEL_ID),
    vision: at(main, environment.VISION_MODEL),
    picture: at(main, environment.PICTURE_MODEL),
    speech: at(speech, environment.SPEECH_MODEL),
    recognition: at(speech, environment.RECOGNITION_MODEL),
  }
}

function musicBasesFrom(environment: NodeJS.ProcessEnv): ServiceSettings['musicBases'] {
  const base = (given: string | undefined, usual: string) => {
    const address = given || (environment.MUSIC_CATALOGUES === 'off' ? 'off' : usual)
    return address === 'off' ? '' : withoutEnd(address)
  }
  return {
    itunes: base(environment.ITUNES_BASE, 'https://itunes.apple.com'),
    audius: base(environment.AUDIUS_BASE, 'https://api.audius.co'),
    radio: base(environment.RADIO_BASE, 'https://all.api.radio-browser.info'),
  }
}

export function settingsFrom(environment: NodeJS.ProcessEnv): ServiceSettings {
  const host = environment.HOST || '127.0.0.1'
  const publicOrigin = publicOriginFrom(environment.PUBLIC_URL)
  const isOnNetwork =
    !isLoopback(host) || (publicOrigin !== '' && !isLoopback(new URL(publicOrigin).hostname))
  return {
    host,
    publicOrigin,
    port: Number(environment.PORT || 8080),
    dataFolder: environment.DATA_DIR || 'data',
    keyFile: environment.ENCRYPTION_KEY_FILE || undefined,
    backupFolder: environment.BACKUP_DIR || `${environment.DATA_DIR || 'data'}/backups`,
    firstUser: {
      phone: environment.FIRST_USER_PHONE || '13800000000',
      password: environment.FIRST_USER_PASSWORD || '',
    },
    developer: {
      account: environment.DEVELOPER_ACCOUNT || 'developer',
      password: environment.DEVELOPER_PASSWORD || '',
    },
    appManifestUrl: environment.APP_MANIFEST_URL || '',
    frontendManifestUrl: environment.FRONTEND_MANIFEST_URL || '',
    models: modelsFrom(environment),
    speechVoice: environment.SPEECH_VOICE || 'alloy',
    oneTapLogin: environment.ONE_TAP_LOGIN === '1',
    paymentStandIn: environment.PAYMENT_STAND_IN ? environment.PAYMENT_STAND_IN === '1' : !isOnNetwork,
    codesPerHour: Number(environment.CODES_PER_HOUR) || 30,
    replyPace: Number(environment.REPLY_PACE || 1),
    longConversation: Number(environment.SEED_LONG_CHAT || 0),
    longPlaza: Number(environment.SEED_LONG_PLAZA || 0),
    longFeed: Number(environment.SEED_LONG_FEED || 0),
    longLedger: Number(environment.SEED_LONG_LEDGER || 0),
    cloudServiceBase: withoutEnd(environment.CLOUD_SERVICE_BASE || '/outside/cloud'),
    mediaStorageBase: withoutEnd(environment.MEDIA_STORAGE_BASE || '/outside/storage'),
    stockMusicBase: withoutEnd(environment.STOCK_MUSIC_BASE || '/outside/stock-music'),
    weatherBase: withoutEnd(environment.WEATHER_BASE || 'https://api.open-meteo.com'),
    geocodingBase: withoutEnd(environment.GEOCODING_BASE || 'https://api.bigdatacloud.net'),
    musicBases: musicBasesFrom(environment),
  }
}
