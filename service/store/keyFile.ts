import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

const NONCE_BYTES = 12
const TAG_BYTES = 16

/** Read for every use, so that nothing is encrypted under a key that has left the disk. */
function readKey(path: string) {
  const text = existsSync(path) && readFileSync(path, 'utf8').trim()
  return text ? createHash('sha256').update(text).digest() : undefined
}

function readOrCreateKey(path: string) {
  if (!readKey(path)) {
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
    writeFileSync(path, `${randomBytes(32).toString('hex')}\n`, { mode: 0o600, flush: true })
  }
  const key = readKey(path)
  if (!key) throw new Error(`The encryption key can't be kept in ${path}`)
  return key
}

/** AES-256-GCM under the key in the file at `path`, which is made when first needed. Gives nonce, tag and ciphertext. */
export function encrypt(path: string, text: string): string {
  const nonce = randomBytes(NONCE_BYTES)
  const cipher = createCipheriv('aes-256-gcm', readOrCreateKey(path), nonce)
  const ciphertext = Buffer.concat([cipher.update(text), cipher.final()])
  return Buffer.concat([nonce, cipher.getAuthTag(), ciphertext]).toString('base64')
}

/** Undefined when the key file is gone, unreadable or another one, or when the value was altered. */
export function decrypt(path: string, encrypted: string): string | undefined {
  try {
    const key = readKey(path)
    if (!key) return undefined
    const bytes = Buffer.from(encrypted, 'base64')
    const decipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(0, NONCE_BYTES), {
      authTagLength: TAG_BYTES,
    })
    decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES))
    const ciphertext = bytes.subarray(NONCE_BYTES + TAG_BYTES)
    return Buffer.concat([decipher.update(ciphertext), decipher.final()]).toString()
  } catch {
    return undefined
  }
}
