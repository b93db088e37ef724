import type { ChannelKind } from '../../../contract/account/channels.ts'
import type { Sound } from '../../engines/engines.ts'

export type ScanPhase = 'wait' | 'scaned' | 'need_verifycode' | 'confirmed' | 'error'

export interface LoginRequest {
  account: number
  kind: ChannelKind
  /** The origin under which the user reaches this service. */
  origin: string
  expiresAt: number
  /** Called once, when the user has confirmed in the messenger. */
  onConfirmed(address: string, peer: string): void
}

/** One QR code, from its making until it is confirmed, cancelled or expired. */
export interface MessengerLogin {
  /** The text that the QR code encodes. */
  readonly code: string
  readonly phase: ScanPhase
  /** Passes on the number that the messenger shows in phase "need_verifycode"; false when it is wrong. */
  verify(number: string): boolean
  cancel(): void
}

export interface OutgoingMessage {
  text: string
  /** The text, spoken. */
  sound?: Sound
}

export interface MessengerListener {
  received(address: string, text: string): Promise<void>
  /** The messenger has ended the login of this chat. */
  lapsed(address: string): void
}

/** All that the channels need of a messenger. An address names one bound chat and survives restarts. */
export interface Messenger {
  beginLogin(request: LoginRequest): MessengerLogin
  /** Rejects when the message didn't go out. */
  send(address: string, message: OutgoingMessage): Promise<void>
  disconnect(address: string): void
  listen(listener: MessengerListener): void
}
