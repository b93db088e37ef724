import { settingValues } from './settingValues.ts'
import { WrongSetting } from './wrongSetting.ts'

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

/** Settings of the process, each from one environment variable; docs/settings.md lists them. */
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
    throw new WrongSetting('PUBLIC_URL must be an address like https://vu.example.com.')
  return new URL(address).origin
}

function firstPhoneFrom(phone = '') {
  // The login page takes no other
  if (phone && !/^1[3-9]\d{9}$/.test(phone))
    throw new WrongSetting('FIRST_USER_PHONE must be a mobile number of 11 digits, like 13800000000.')
  return phone || '13800000000'
}

const withoutEnd = (address: string) => address.replace(/(?<!\/)\/+$/, '')

/** Below this no persona has room beside a conversation. */
export const SMALLEST_CONTEXT = 2048

function modelsFrom(environment: NodeJS.ProcessEnv): ServiceSettings['models'] {
  const { address, wholeNumber } = settingValues(environment)
  const main = { base_url: address('MODEL_BASE_URL'), api_key: environment.MODEL_KEY }
  const context_length = wholeNumber('MODEL_CONTEXT', undefined, [SMALLEST_CONTEXT, 100_000_000])
  const speechBase = address('SPEECH_BASE_URL')
  // The main key never goes to another address
  const speech = speechBase ? { base_url: speechBase, api_key: environment.SPEECH_KEY } : main
  const at = ({ base_url, ...rest }: Partial<Endpoint>, model_id?: string) =>
    base_url && model_id ? { base_url, ...rest, model_id } : undefined
  return {
    text: at({ ...main, context_length }, environment.MODEL_ID),
    vision: at(main, environment.VISION_MODEL),
    picture: at(main, environment.PICTURE_MODEL),
    speech: at(speech, environment.SPEECH_MODEL),
    recognition: at(speech, environment.RECOGNITION_MODEL),
  }
}

function musicBasesFrom(environment: NodeJS.ProcessEnv): ServiceSettings['musicBases'] {
  const { address } = settingValues(environment)
  const { MUSIC_CATALOGUES } = environment
  if (MUSIC_CATALOGUES && MUSIC_CATALOGUES !== 'off')
    throw new WrongSetting('MUSIC_CATALOGUES must be off or empty.')
  const base = (name: string, usual: string) =>
    environment[name] === 'off' ? '' : withoutEnd(address(name, MUSIC_CATALOGUES ? '' : usual))
  return {
    itunes: base('ITUNES_BASE', 'https://itunes.apple.com'),
    audius: base('AUDIUS_BASE', 'https://api.audius.co'),
    radio: base('RADIO_BASE', 'https://all.api.radio-browser.info'),
  }
}

export function settingsFrom(environment: NodeJS.ProcessEnv): ServiceSettings {
  const { wholeNumber, amount, isOn, address } = settingValues(environment)
  const seeded = (name: string) => wholeNumber(name, 0, [0, 10_000_000])
  const host = environment.HOST || '127.0.0.1'
  const publicOrigin = publicOriginFrom(environment.PUBLIC_URL)
  const isOnNetwork =
    !isLoopback(host) || (publicOrigin !== '' && !isLoopback(new URL(publicOrigin).hostname))
  return {
    host,
    publicOrigin,
    port: wholeNumber('PORT', 8080, [0, 65_535]),
    dataFolder: environment.DATA_DIR || 'data',
    keyFile: environment.ENCRYPTION_KEY_FILE || undefined,
    backupFolder: environment.BACKUP_DIR || `${environment.DATA_DIR || 'data'}/backups`,
    firstUser: {
      phone: firstPhoneFrom(environment.FIRST_USER_PHONE),
      password: environment.FIRST_USER_PASSWORD || '',
    },
    developer: {
      account: environment.DEVELOPER_ACCOUNT || 'developer',
      password: environment.DEVELOPER_PASSWORD || '',
    },
    appManifestUrl: address('APP_MANIFEST_URL'),
    frontendManifestUrl: address('FRONTEND_MANIFEST_URL'),
    models: modelsFrom(environment),
    speechVoice: environment.SPEECH_VOICE || 'alloy',
    oneTapLogin: isOn('ONE_TAP_LOGIN', false),
    paymentStandIn: isOn('PAYMENT_STAND_IN', !isOnNetwork),
    codesPerHour: wholeNumber('CODES_PER_HOUR', 30, [1, 1_000_000]),
    replyPace: amount('REPLY_PACE', 1),
    longConversation: seeded('SEED_LONG_CHAT'),
    longPlaza: seeded('SEED_LONG_PLAZA'),
    longFeed: seeded('SEED_LONG_FEED'),
    longLedger: seeded('SEED_LONG_LEDGER'),
    cloudServiceBase: withoutEnd(address('CLOUD_SERVICE_BASE', '/outside/cloud')),
    mediaStorageBase: withoutEnd(address('MEDIA_STORAGE_BASE', '/outside/storage')),
    stockMusicBase: withoutEnd(address('STOCK_MUSIC_BASE', '/outside/stock-music')),
    weatherBase: withoutEnd(address('WEATHER_BASE', 'https://api.open-meteo.com')),
    geocodingBase: withoutEnd(address('GEOCODING_BASE', 'https://api.bigdatacloud.net')),
    musicBases: musicBasesFrom(environment),
  }
}
