import { fontSignature } from './sfnt.ts'

/** WOFF2 as a plain font file, which the shaper wants. Everything else stays as it is. */
export async function unpackWebFont(bytes: Uint8Array): Promise<Uint8Array> {
  if (fontSignature(bytes) !== 'wOF2') return bytes
  const { default: decompress } = await import('wawoff2/decompress.js')
  return decompress(bytes)
}
