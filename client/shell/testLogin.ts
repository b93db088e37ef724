import { deviceStorage } from '../kit/storage.ts'

/** For tests: a token with this content. Nobody checks the signature in the client. */
export function tokenWith(payload: object) {
  const bytes = new TextEncoder().encode(JSON.stringify(payload))
  const letters = btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
  return `head.${letters.replaceAll('=', '')}.signature`
}

/** For tests: somebody is logged in. */
export function logIn(token = tokenWith({ user_id: 7 })) {
  deviceStorage.setStamped('zq_token', token)
  deviceStorage.setText('zq_current_uid', '7')
  return token
}
