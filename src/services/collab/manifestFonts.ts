import { isRecord } from '../../model/equality.ts'

export interface ManifestFont {
  family: string
  weight: number
  style: string
}
const records = (value: unknown): Record<string, unknown>[] =>
  (Array.isArray(value) ? value : isRecord(value) ? Object.values(value) : []).filter(isRecord)

/** The styles of lines, words and single letters. */
function unitStyles(unit: Record<string, unknown>): unknown[] {
  const parts = [unit.lines, unit.words, unit.characters].flatMap(records)
  return [unit.style, ...parts.flatMap(unitStyles)]
}

/** The faces that a peer's file is written in, so that they are there before it is drawn. Skips what is damaged. */
export function collectManifestFonts(manifest: unknown): ManifestFont[] {
  const fonts = new Map<string, ManifestFont>()
  const slides = isRecord(manifest) ? records(manifest.slides) : []
  const layers = slides.flatMap((slide) => records(slide.variants)).flatMap((variant) => records(variant.layers))
  for (const text of layers.map((layer) => layer.text).filter(isRecord)) {
    const styles = [text, ...(isRecord(text.structuredText) ? unitStyles(text.structuredText) : [])]
    for (const { fontFamily: family, fontWeight, fontStyle } of styles.filter(isRecord)) {
      if (typeof family !== 'string' || !family) continue
      const weight = typeof fontWeight === 'number' ? fontWeight : 400
      const style = typeof fontStyle === 'string' ? fontStyle : 'normal'
      const key = JSON.stringify([family, weight, style])
      if (!fonts.has(key)) fonts.set(key, { family, weight, style })
    }
  }
  return [...fonts.values()]
}
