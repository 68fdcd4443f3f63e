import { normalizeFamily, normalizeFontWeight, type FontFaceSpec } from './fontFaceKey.ts'
import { resolveGoogleFontUrl, type GoogleFontFile } from './googleFontUrl.ts'

/** Web fonts whose letters are exactly as wide as those of fonts that only some computers have. */
const twins: Record<string, string> = {
  arial: 'Arimo',
  helvetica: 'Arimo',
  'helvetica neue': 'Arimo',
  'liberation sans': 'Arimo',
  'times new roman': 'Tinos',
  times: 'Tinos',
  'liberation serif': 'Tinos',
  'courier new': 'Cousine',
  courier: 'Cousine',
  'liberation mono': 'Cousine',
  calibri: 'Carlito',
  cambria: 'Caladea',
  georgia: 'Gelasio',
}

/** A font that leaves every line where it was; nothing when there is none. */
export async function findMetricCompatibleGoogleFont(
  face: FontFaceSpec,
  resolveUrl: typeof resolveGoogleFontUrl = resolveGoogleFontUrl,
): Promise<(GoogleFontFile & { family: string }) | null> {
  const family = twins[normalizeFamily(face.family)]
  const file = family ? await resolveUrl(family, normalizeFontWeight(face.weight), face.style) : null
  return file && { ...file, family: family! }
}
