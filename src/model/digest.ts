import { digest } from 'lib0/hash/sha256'

/** 64 lower-case hexadecimal digits, computed at once: the platform's own digest would make every caller wait. */
export const sha256Hex = (bytes: Uint8Array): string =>
  Array.from(digest(bytes), (byte) => byte.toString(16).padStart(2, '0')).join('')
