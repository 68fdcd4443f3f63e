/** The SHA-256 of the bytes in small hexadecimal digits. */
export async function digestBytes(bytes: Uint8Array | ArrayBuffer): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', bytes as BufferSource)
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
}

const keyLength = 16
export const assetKeyFromDigest = (hex: string): string => hex.slice(0, keyLength).toLowerCase()
/** The key under which these bytes are an asset: equal bytes, equal key. */
export const hashData = async (bytes: Uint8Array | ArrayBuffer): Promise<string> =>
  assetKeyFromDigest(await digestBytes(bytes))
