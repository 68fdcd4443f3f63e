import { isRecord } from '../../../model/equality.ts'
import { isBundledFontFamily } from '../../fonts/bundledFontFiles.ts'
import { resolveFontBytes, type FontSourceName } from '../../fonts/fontBytes.ts'
import { normalizeFontWeight } from '../../fonts/fontFaceKey.ts'
import { resolveGoogleFontUrl } from '../../fonts/googleFontUrl.ts'
import { findMetricCompatibleGoogleFont } from '../../fonts/metricCompatibleFonts.ts'
import { fontSignature, toSfnt } from '../../fonts/sfnt.ts'
import type { DeliveredFont, FontRequest, LiveSnapshot } from '../snapshot/records.ts'
import { allLayersOf, listVariants } from '../snapshot/variants.ts'
import type { DeliveryContext } from './context.ts'
import { uploadBlob } from './uploader.ts'

const FALLBACK_FAMILY = 'Inter'
/** A font that is installed on this computer stays on it. */
const travels: readonly FontSourceName[] = ['embedded', 'bundled', 'google-main', 'google-web']
const formats: Record<string, string> = { wOF2: 'woff2', wOFF: 'woff', OTTO: 'otf' }

/** The font's maker allows no embedding at all. */
export function isEmbeddingRestricted(file: Uint8Array): boolean {
  try {
    const bytes = toSfnt(file)
    if (!['\0\u0001\0\0', 'OTTO', 'true'].includes(fontSignature(bytes))) return false
    const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
    const records = Array.from({ length: view.getUint16(4) }, (_, index) => 12 + 16 * index)
    const record = records.find((start) => fontSignature(bytes.subarray(start)) === 'OS/2')
    return record !== undefined && (view.getUint16(view.getUint32(record + 8) + 8) & 0b1110) === 0b0010
  } catch {
    return false
  }
}

/** Every face that a text names, however deep: the whole text's, its fallbacks', and those of single words. */
function collectTextLayerFonts(text: unknown, around: FontRequest): FontRequest[] {
  if (Array.isArray(text)) return text.flatMap((entry) => collectTextLayerFonts(entry, around))
  if (!isRecord(text)) return []
  const family = text['fontFamily'] ?? text['family']
  const style = text['fontStyle']
  const face = {
    family: typeof family === 'string' && family ? family : around.family,
    weight: normalizeFontWeight((text['fontWeight'] ?? text['weight'] ?? around.weight) as number),
    style: typeof style === 'string' ? style : around.style,
  }
  return [...(face.family ? [face] : []), ...collectTextLayerFonts(Object.values(text), face)]
}
export function collectRuntimeFonts(snapshot: LiveSnapshot): FontRequest[] {
  const faces = listVariants(snapshot)
    .flatMap(({ variant }) => allLayersOf(variant))
    .filter(({ visible }) => visible !== false)
    .flatMap(({ text }) => collectTextLayerFonts(text, { family: '', weight: 400, style: 'normal' }))
  return [...new Map(faces.map((face) => [JSON.stringify(face), face])).values()]
}

/** A shipped face is cut into a file for each script: receivers load them all under one name. */
async function uploadFace(face: FontRequest, files: readonly Uint8Array[], { uploader }: DeliveryContext) {
  const upload = async (bytes: Uint8Array): Promise<DeliveredFont> => {
    const format = formats[fontSignature(bytes)] ?? 'ttf'
    const url = await uploadBlob(uploader, new Blob([bytes.slice()], { type: `font/${format}` }), format)
    return { ...face, url, format }
  }
  return Promise.all(files.map(upload))
}

async function deliverFace(face: FontRequest, context: DeliveryContext): Promise<DeliveredFont[]> {
  const { family, weight, style } = face
  const onTheWeb = isBundledFontFamily(family) ? null : await resolveGoogleFontUrl(family, weight, style)
  if (onTheWeb) return [{ ...face, ...onTheWeb }]
  const own = await resolveFontBytes(family, weight, style)
  if (own && travels.includes(own.source) && !isEmbeddingRestricted(own.bytes))
    return uploadFace(face, own.files, context)
  const twin = await findMetricCompatibleGoogleFont(face)
  if (twin) return [{ ...face, url: twin.url, format: twin.format, substituted: true }]
  const fallback = await resolveFontBytes(FALLBACK_FAMILY, weight, style)
  return (await uploadFace(face, fallback?.files ?? [], context)).map((font) => ({ ...font, substituted: true }))
}

const delivered = new Map<string, Promise<DeliveredFont[]>>()

/** A public address for every face of the snapshot. `substituted`: families for which another stands in. Never fails. */
export async function deliverRuntimeFonts(snapshot: LiveSnapshot, context: DeliveryContext) {
  const result = { fonts: [] as DeliveredFont[], failures: new Set<string>(), substituted: new Set<string>() }
  for (const face of collectRuntimeFonts(snapshot)) {
    const key = `${context.account} ${JSON.stringify(face)}`
    if (!delivered.has(key)) delivered.set(key, deliverFace(face, context))
    try {
      const fonts = await delivered.get(key)!
      result.fonts.push(...fonts)
      if (!fonts[0] || fonts[0].substituted) result.substituted.add(face.family)
    } catch (error) {
      console.warn('[ov] font delivery failed for', face.family, error)
      delivered.delete(key)
      result.failures.add(`font:${face.family}`)
      result.substituted.add(face.family)
    }
  }
  return { fonts: result.fonts, failures: [...result.failures], substituted: [...result.substituted] }
}
