import { glyphPathBox } from '../../text/glyphPath.ts'
import { fontFaceKey } from './fontFaceKey.ts'
import { fontGeneration, getRegisteredParsedFont } from './fontRegistry.ts'
import { outlineText } from './outlineText.ts'
import type { ParsedFont, ShapeSettings } from './parsedFont.ts'

export interface TextMeasures {
  width: number
  ascender: number
  /** Negative below the baseline. */
  descender: number
  lineHeight: number
  capHeight: number
  xHeight: number
}
export interface InkExtents {
  /** y grows upwards from the baseline, so the bottom is 0 or negative for most letters. */
  inkTop: number
  inkBottom: number
}

export function measureTextWithFont(
  font: ParsedFont,
  text: string,
  size: number,
  settings?: ShapeSettings,
): TextMeasures {
  const scale = size / font.unitsPerEm
  const { ascender, descender, lineGap, capHeight, xHeight } = font
  return {
    width: font.shape(text, settings).reduce((total, glyph) => total + glyph.advance, 0) * scale,
    ascender: ascender * scale,
    descender: descender * scale,
    lineHeight: (ascender - descender + lineGap) * scale,
    capHeight: capHeight * scale,
    xHeight: xHeight * scale,
  }
}

/** Whole pixels by which ink reaches beyond the advance box, the ascender and the descender. */
export function measureGlyphOverhang(font: ParsedFont, text: string, size: number) {
  const { path, advance } = outlineText(font, text)
  const box = glyphPathBox(path)
  if (!box) return { left: 0, top: 0, right: 0, bottom: 0 }
  const beyond = (units: number) => Math.max(0, Math.ceil((units * size) / font.unitsPerEm))
  return {
    left: beyond(-box.x),
    right: beyond(box.x + box.width - advance),
    top: beyond(box.y + box.height - font.ascender),
    bottom: beyond(font.descender - box.y),
  }
}

const inkCacheLimit = 2000
const inkCache = new Map<string, InkExtents>()
let inkGeneration = -1

/** Nothing until a file of the face is registered. */
export function measureInkExtents(
  family: string,
  text: string,
  size: number,
  weight?: number | string,
  style?: string,
): InkExtents | undefined {
  const font = family && text ? getRegisteredParsedFont(family, weight, style) : undefined
  if (!font) return undefined
  if (inkGeneration !== fontGeneration() || inkCache.size >= inkCacheLimit) inkCache.clear()
  inkGeneration = fontGeneration()
  const key = `${fontFaceKey({ family, weight, style })}|${size}|${text}`
  let extents = inkCache.get(key)
  if (!extents) {
    const box = glyphPathBox(outlineText(font, text).path)
    const scale = size / font.unitsPerEm
    extents = box ? { inkTop: (box.y + box.height) * scale, inkBottom: box.y * scale } : { inkTop: 0, inkBottom: 0 }
    inkCache.set(key, extents)
  }
  return extents
}
