import decoderUrl from 'wawoff2/build/decompress_binding.js?url'
import { fontSignature } from './sfnt.ts'

interface Decoder {
  decompress(file: Uint8Array): Uint8Array | false
}
type DecoderPage = { Module?: Partial<Decoder> & { onRuntimeInitialized?: () => void } }

let loading: Promise<Decoder> | null = null

/** The decoder is a plain script that lives in a global of the page, and needs it there for as long as it works. */
function loadDecoder(): Promise<Decoder> {
  loading ??= new Promise<Decoder>((resolve, reject) => {
    const decoder: DecoderPage['Module'] = {
      onRuntimeInitialized: () => resolve(decoder as Decoder),
    }
    ;(globalThis as DecoderPage).Module = decoder
    const script = document.createElement('script')
    script.src = decoderUrl
    script.addEventListener('error', () => {
      loading = null
      reject(new Error('The decoder of web fonts did not load.'))
    })
    document.head.append(script)
  })
  return loading
}

/** WOFF2 as a plain font file, which the shaper wants. Everything else stays as it is. */
export async function unpackWebFont(bytes: Uint8Array): Promise<Uint8Array> {
  if (fontSignature(bytes) !== 'wOF2') return bytes
  const font = (await loadDecoder()).decompress(bytes)
  if (!font) throw new Error('The web font could not be unpacked.')
  // The decoder uses its memory again for the next one.
  return font.slice()
}
