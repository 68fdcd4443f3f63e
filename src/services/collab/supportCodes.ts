/** A code is read out and typed in: no letters that look like digits, and groups of four. */
const letters = '0123456789ABCDEFGHJKMNPQRSTVWXYZ'
const looksLike: Record<string, string> = { O: '0', I: '1', L: '1' }
const bitsPerLetter = 5
/** Four bytes of id, whose last bit says "single use", and four of the time of expiry in seconds. */
const payloadLength = 8
const tagLength = 7
const codeLength = ((payloadLength + tagLength) * 8) / bitsPerLetter

export interface SupportCodeClaims {
  codeId: string
  exp: number
  singleUse: boolean
}
export type SupportCodeVerdict =
  | { ok: true; claims: SupportCodeClaims }
  | { ok: false; reason: 'malformed' | 'tampered' }

function toText(bytes: Uint8Array): string {
  const bits = Array.from(bytes, (byte) => byte.toString(2).padStart(8, '0')).join('')
  const groups = bits.match(/.{5}/g)!.map((group) => letters[parseInt(group, 2)])
  return groups.join('').replace(/.{4}(?=.)/g, '$&-')
}
function toBytes(text: string): Uint8Array | null {
  const typed = Array.from(text.toUpperCase().replace(/[\s-]/g, ''), (letter) => looksLike[letter] ?? letter)
  const values = typed.map((letter) => letters.indexOf(letter))
  if (values.length !== codeLength || values.includes(-1)) return null
  const bits = values.map((value) => value.toString(2).padStart(bitsPerLetter, '0')).join('')
  return Uint8Array.from(bits.match(/.{8}/g)!, (byte) => parseInt(byte, 2))
}

const algorithm = { name: 'HMAC', hash: 'SHA-256' }
export const createSupportCodeKey = async (): Promise<CryptoKey> =>
  (await crypto.subtle.generateKey(algorithm, false, ['sign'])) as CryptoKey
const tagOf = async (key: CryptoKey, payload: Uint8Array) =>
  new Uint8Array(await crypto.subtle.sign('HMAC', key, new Uint8Array(payload))).slice(0, tagLength)

const idMask = 0xfffffffe
const idText = (id: number) => (id >>> 0).toString(16).padStart(8, '0')
export const createCodeId = (): string => idText(crypto.getRandomValues(new Uint32Array(1))[0]! & idMask)
/** Codes count in whole seconds: the time that a code can carry. */
export const expiryAfter = (now: number, durationMs: number): number => Math.ceil((now + durationMs) / 1000) * 1000

export async function encodeSupportCode(key: CryptoKey, claims: SupportCodeClaims): Promise<string> {
  const payload = new DataView(new ArrayBuffer(payloadLength))
  payload.setUint32(0, parseInt(claims.codeId, 16) + (claims.singleUse ? 1 : 0))
  payload.setUint32(4, claims.exp / 1000)
  const bytes = new Uint8Array(payload.buffer)
  return toText(new Uint8Array([...bytes, ...(await tagOf(key, bytes))]))
}

export async function verifySupportCode(key: CryptoKey, code: string): Promise<SupportCodeVerdict> {
  const bytes = toBytes(code)
  if (!bytes) return { ok: false, reason: 'malformed' }
  const [payload, tag] = [bytes.slice(0, payloadLength), bytes.slice(payloadLength)]
  const expected = await tagOf(key, payload)
  // Every byte is looked at: the time it takes must not tell how many were right.
  const difference = expected.reduce((sum, byte, index) => sum | (byte ^ tag[index]!), 0)
  if (difference) return { ok: false, reason: 'tampered' }
  const view = new DataView(payload.buffer)
  const id = view.getUint32(0)
  return {
    ok: true,
    claims: { codeId: idText(id & idMask), exp: view.getUint32(4) * 1000, singleUse: (id & 1) === 1 },
  }
}
