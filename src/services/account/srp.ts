import { fromBase64, toBase64 } from '../projectFolder/storage/dataUrl.ts'

/** The 3072-bit group of RFC 3526. */
const N = BigInt(
  '0x' +
    'ffffffffffffffffc90fdaa22168c234c4c6628b80dc1cd129024e088a67cc74020bbea63b139b22514a08798e3404dd' +
    'ef9519b3cd3a431b302b0a6df25f14374fe1356d6d51c245e485b576625e7ec6f44c42e9a637ed6b0bff5cb6f406b7ed' +
    'ee386bfb5a899fa5ae9f24117c4b1fe649286651ece45b3dc2007cb8a163bf0598da48361c55d39a69163fa8fd24cf5f' +
    '83655d23dca3ad961c62f356208552bb9ed529077096966d670c354e4abc9804f1746c08ca18217c32905e462e36ce3b' +
    'e39e772c180e86039b2783a2ec07a28fb5c55df06f4c52c9de2bcbf6955817183995497cea956ae515d2261898fa0510' +
    '15728e5a8aaac42dad33170d04507a33a85521abdf1cba64ecfb850458dbef0a8aea71575d060c7db3970f85a6e1e4c7' +
    'abf5ae8cdb0933d71e8c94e04a25619dcee3d2261ad2ee6bf12ffa06d98a0864d87602733ec86a64521f2b18177b200c' +
    'bbe117577a615d6c770988c0bad946e208e24fa074e5ab3143db5bfce0fd108e4b82d120a93ad2caffffffffffffffff',
)
const g = 2n

type Bytes = Uint8Array<ArrayBuffer>
const utf8 = (text: string): Bytes => new TextEncoder().encode(text)
const join = (...parts: Bytes[]): Bytes => Uint8Array.from(parts.flatMap((part) => [...part]))
const toNumber = (bytes: Bytes) => BigInt(`0x${[...bytes].map((byte) => byte.toString(16).padStart(2, '0')).join('')}`)
const hash = async (...parts: Bytes[]) => new Uint8Array(await crypto.subtle.digest('SHA-256', join(...parts)))

/** As the service writes numbers: a first bit that is set would make them negative. */
function padded(number: bigint): Bytes {
  const digits = number.toString(16)
  const even = digits.length % 2 ? `0${digits}` : digits
  const pairs = (/^[89a-f]/.test(even) ? `00${even}` : even).match(/../g)!
  return Uint8Array.from(pairs, (pair) => parseInt(pair, 16))
}

function power(base: bigint, exponent: bigint): bigint {
  let result = 1n
  for (let square = ((base % N) + N) % N, rest = exponent; rest > 0n; rest >>= 1n, square = (square * square) % N)
    if (rest & 1n) result = (result * square) % N
  return result
}

/** Such as "Tue Mar 5 09:04:07 UTC 2024". */
export function srpTimestamp(time: Date): string {
  const [weekday, day, month, year, clock] = time.toUTCString().replace(',', '').split(' ')
  return `${weekday} ${month} ${Number(day)} ${clock} UTC ${year}`
}

export interface SrpChallenge {
  SRP_B: string
  SALT: string
  SECRET_BLOCK: string
  USER_ID_FOR_SRP: string
}
interface Claim {
  poolName: string
  password: string
  timestamp: string
}

async function signWith(secret: bigint, u: bigint, message: Bytes): Promise<string> {
  const material = await crypto.subtle.importKey('raw', padded(secret), 'HKDF', false, ['deriveKey'])
  const derivation = { name: 'HKDF', hash: 'SHA-256', salt: padded(u), info: utf8('Caldera Derived Key') }
  const hmac = { name: 'HMAC', hash: 'SHA-256', length: 128 }
  const key = await crypto.subtle.deriveKey(derivation, material, hmac, false, ['sign'])
  return toBase64(new Uint8Array(await crypto.subtle.sign('HMAC', key, message)))
}

/** One proof that we know a password, which never leaves this computer. */
export function beginSrp() {
  const a = toNumber(crypto.getRandomValues(new Uint8Array(128)))
  const A = power(g, a)
  async function sign(challenge: SrpChallenge, { poolName, password, timestamp }: Claim): Promise<string> {
    const { USER_ID_FOR_SRP: userId } = challenge
    const B = BigInt(`0x${challenge.SRP_B}`)
    if (B % N === 0n) throw new Error('SRP: server B is zero mod N')
    const u = toNumber(await hash(padded(A), padded(B)))
    if (u === 0n) throw new Error('SRP: u is zero')
    const k = toNumber(await hash(padded(N), padded(g)))
    const identity = await hash(utf8(`${poolName}${userId}:${password}`))
    const x = toNumber(await hash(padded(BigInt(`0x${challenge.SALT}`)), identity))
    const secret = power(B - k * power(g, x), a + u * x)
    return signWith(secret, u, join(utf8(poolName), utf8(userId), fromBase64(challenge.SECRET_BLOCK), utf8(timestamp)))
  }
  return { publicValue: A.toString(16), sign }
}
