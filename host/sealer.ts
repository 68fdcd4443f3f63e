import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import type { Shell } from './shell/shell.ts'

/** Makes texts unreadable for everybody who lacks this user's keyring. */
export interface Sealer {
  /** Settles once the keyring has answered. It may first have to ask the person for its password. */
  ready(): Promise<void>
  /** False without a keyring, and until it has answered. */
  available(): boolean
  /** Base64. Throws while it isn't available. */
  seal(text: string): string
  /** Null for what was sealed with another key or changed since, and while it isn't available. */
  open(sealed: string): string | null
}

const cipher = 'aes-256-gcm'
const [nonceBytes, tagBytes] = [12, 16]

/** A keyring holds short texts, so it keeps one key and the files get the rest. */
export function createSealer(keyring: Shell['secrets']): Sealer {
  let key: Buffer | null = null
  let asked: Promise<void> | null = null
  const ask = async () => {
    const found = await keyring.sealingKey()
    if (found) key = Buffer.from(found, 'base64')
  }
  return {
    ready: () => (asked ??= ask()),
    available: () => key !== null,
    seal(text) {
      if (!key) throw new Error('This system offers no safe place for secrets.')
      const nonce = randomBytes(nonceBytes)
      const sealing = createCipheriv(cipher, key, nonce)
      const body = Buffer.concat([sealing.update(text, 'utf8'), sealing.final()])
      return Buffer.concat([nonce, sealing.getAuthTag(), body]).toString('base64')
    },
    open(sealed) {
      if (!key) return null
      try {
        const bytes = Buffer.from(sealed, 'base64')
        const opening = createDecipheriv(cipher, key, bytes.subarray(0, nonceBytes), { authTagLength: tagBytes })
        opening.setAuthTag(bytes.subarray(nonceBytes, nonceBytes + tagBytes))
        return Buffer.concat([opening.update(bytes.subarray(nonceBytes + tagBytes)), opening.final()]).toString('utf8')
      } catch {
        return null
      }
    },
  }
}
