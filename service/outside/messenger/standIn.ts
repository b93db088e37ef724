/*
 * Plays the messenger's part without a network. `beginLogin` keeps a pending login in memory until
 * the page confirms it or the app passes on the right number; both ways end in `confirm`, which
 * stores the chat. From then on `send` adds lines for the page to show, and `write` stores the
 * user's lines and hands them to the listener. Logins and listener are shared through `store.use`,
 * so the channels and the page must get the same memory; pending logins don't survive a restart,
 * unlike stored chats.
 */
import { createHash, randomBytes, randomInt } from 'node:crypto'
import { messengerAddress } from '../../../contract/account/channels.ts'
import type { Service } from '../../service.ts'
import { type MessengerChat, messengerChats } from '../../store/chats/messengerChats.ts'
import type { Store } from '../../store/store.ts'
import type { LoginRequest, Messenger, MessengerListener, ScanPhase } from './messenger.ts'

const MOST_GUESSES = 5
const peers = { wechat: '模拟微信号', qq: '模拟机器人' }

export interface PendingLogin extends LoginRequest {
  address: string
  /**
   * Changed in place by the page's routes and by the functions below; the channels read it through
   * the getter that `beginLogin` returns.
   */
  phase: ScanPhase
  /** What the user types into the app to confirm from there. */
  number: string
}

interface Memory {
  logins: Map<string, PendingLogin>
  listener?: MessengerListener
}

const memoryOf = (_store: Store): Memory => ({ logins: new Map() })

/** Only the hash is stored, so that reading the store gives no access to anybody's page. */
const addressOf = (secret: string) => createHash('sha256').update(secret).digest('base64url')

/** Stands in for both messengers: `messenger` is the side that the channels see, the rest serves its page. */
export function messengerStandIn({ store, now }: Service) {
  const memory = store.use(memoryOf)
  const chats = store.use(messengerChats)

  // Each lookup first drops all expired logins, so no timer is needed. A login is gone at the very
  // millisecond of `expiresAt`.
  function pendingAt(address: string) {
    for (const [key, { expiresAt }] of memory.logins) if (expiresAt <= now()) memory.logins.delete(key)
    return memory.logins.get(address)
  }

  // The login leaves the memory only after the transaction. If storing the chat or `onConfirmed`
  // throws, it stays pending and can be confirmed again.
  function confirm(login: PendingLogin) {
    store.transaction(() => {
      chats.add({ address: login.address, account_id: login.account, kind: login.kind })
      login.onConfirmed(login.address, peers[login.kind])
    })
    memory.logins.delete(login.address)
    login.phase = 'confirmed'
  }

  const messenger: Messenger = {
    beginLogin(request) {
      const secret = randomBytes(18).toString('base64url')
      const address = addressOf(secret)
      // The upper bound is exclusive, so the number runs from 100000 to 999999 and has six digits
      // without padding.
      const login: PendingLogin = { ...request, address, phase: 'wait', number: `${randomInt(1e5, 1e6)}` }
      let guesses = 0
      memory.logins.set(address, login)
      return {
        code: `${request.origin}${messengerAddress}/${secret}`,
        get phase() {
          return login.phase
        },
        verify(number) {
          // Before the page has asked for a number, an attempt fails without counting as a guess.
          if (!pendingAt(address) || login.phase !== 'need_verifycode') return false
          if (number === login.number) confirm(login)
          else if (++guesses >= MOST_GUESSES) {
            // Four wrong numbers leave the login open; the fifth ends it, and its address with it.
            memory.logins.delete(address)
            login.phase = 'error'
          }
          return number === login.number
        },
        cancel: () => void memory.logins.delete(address),
      }
    },
    async send(address, message) {
      const chat = chats.find(address)
      // Thrown in an async function, this becomes the rejection that `Messenger` promises.
      if (!chat) throw new Error('The chat is no longer connected')
      chats.addLine(chat, { ...message, isOwn: false }, now())
    },
    // Unbinding from the app's side; unlike `logOut`, it doesn't tell the listener.
    disconnect(address) {
      const chat = chats.find(address)
      if (chat) chats.remove(chat)
    },
    listen(listener) {
      memory.listener = listener
    },
  }

  return {
    messenger,
    confirm,
    loginOf: (secret: string) => pendingAt(addressOf(secret)),
    chatOf: (secret: string) => chats.find(addressOf(secret)),
    async write(chat: MessengerChat, text: string) {
      // Runs before the first `await`, so the line is stored by the time the caller, who doesn't
      // wait, redirects to the page.
      chats.addLine(chat, { isOwn: true, text }, now())
      await memory.listener?.received(chat.address, text)
    },
    logOut: (chat: MessengerChat) =>
      store.transaction(() => {
        chats.remove(chat)
        memory.listener?.lapsed(chat.address)
      }),
  }
}
