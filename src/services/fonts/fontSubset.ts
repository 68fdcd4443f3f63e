import subsetterUrl from 'harfbuzzjs/dist/harfbuzz-subset.wasm?url'
import { toSfnt } from './sfnt.ts'
import { unpackWebFont } from './webFontFile.ts'

/** In every subset, so that small corrections to a text still find their letters. */
export const ALWAYS_INCLUDED_CHARACTERS = ' 0123456789.,!?\'"“”‘’-–—:;()&/%$#@+*=_[]{}|\\<>~^`'

type Call = (...values: number[]) => number
interface Subsetter {
  memory: WebAssembly.Memory
  [name: `hb_${string}`]: Call
  malloc: Call
  free: Call
  _initialize(): void
}
const writableMemory = 2
const layoutFeatureTags = 6

let loading: Promise<Subsetter> | null = null
async function load(): Promise<Subsetter> {
  const bytes = await (await fetch(subsetterUrl)).arrayBuffer()
  const { instance } = await WebAssembly.instantiate(bytes)
  const subsetter = instance.exports as unknown as Subsetter
  subsetter._initialize()
  return subsetter
}
function loadSubsetter(): Promise<Subsetter> {
  loading ??= load().catch((error: unknown) => {
    loading = null
    throw error
  })
  return loading
}

/** Keeps what joins, kerns and places letters: without it Arabic and Indic text falls apart. */
function makeSubset(hb: Subsetter, font: Uint8Array, characters: Iterable<string>): Uint8Array {
  const address = hb.malloc(font.length)
  new Uint8Array(hb.memory.buffer).set(font, address)
  const blob = hb.hb_blob_create!(address, font.length, writableMemory, 0, 0)
  const face = hb.hb_face_create!(blob, 0)
  const input = hb.hb_subset_input_create_or_fail!()
  let subset = 0
  try {
    const features = hb.hb_subset_input_set!(input, layoutFeatureTags)
    hb.hb_set_clear!(features)
    hb.hb_set_invert!(features)
    const wanted = hb.hb_subset_input_unicode_set!(input)
    for (const character of characters) hb.hb_set_add!(wanted, character.codePointAt(0)!)
    subset = hb.hb_subset_or_fail!(face, input)
    if (!subset) throw new Error('The font could not be made smaller.')
    const result = hb.hb_face_reference_blob!(subset)
    const start = hb.hb_blob_get_data!(result, 0)
    const bytes = new Uint8Array(hb.memory.buffer).slice(start, start + hb.hb_blob_get_length!(result))
    hb.hb_blob_destroy!(result)
    if (!bytes.length) throw new Error('The font came out empty.')
    return bytes
  } finally {
    if (subset) hb.hb_face_destroy!(subset)
    hb.hb_subset_input_destroy!(input)
    hb.hb_face_destroy!(face)
    hb.hb_blob_destroy!(blob)
    hb.free(address)
  }
}

const cacheLimit = 60
const subsets = new Map<string, Uint8Array>()

const characterSet = (text: string): string =>
  Array.from(new Set(ALWAYS_INCLUDED_CHARACTERS + text))
    .sort()
    .join('')

/**
 * The font with the characters of a text alone. Null when it holds none of them. A font that can't be cut stays whole:
 * a package without it would show other letters.
 */
export async function subsetFontForText(
  bytes: Uint8Array,
  { fontCacheKey, text }: { fontCacheKey: string; text: string },
): Promise<Uint8Array | null> {
  const characters = characterSet(text)
  const key = `${fontCacheKey}::${characters}`
  const known = subsets.get(key)
  if (known) return known
  const { parseFont } = await import('./parsedFont.ts')
  try {
    const font = toSfnt(await unpackWebFont(bytes))
    const parsed = parseFont(font)
    if (!parsed) throw new Error('The file is no font.')
    if (!Array.from(characters).some((character) => parsed.covers(character.codePointAt(0)!))) return null
    const subset = makeSubset(await loadSubsetter(), font, characters)
    if (subsets.size >= cacheLimit) subsets.delete(subsets.keys().next().value!)
    subsets.set(key, subset)
    return subset
  } catch (error) {
    console.warn('[fontSubsetter] subsetting failed, falling back:', error)
    return bytes.length ? bytes : null
  }
}
