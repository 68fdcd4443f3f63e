import type { Measurer, TextEngine } from '../../content/pour/textSlots.ts'
import type { Layer } from '../../layers/layer.ts'
import { computeFittedFontSize } from '../../renderer/text/fitText.ts'
import { layoutTextLayer } from '../../renderer/text/layoutTextLayer.ts'
import { shownTextLayer } from '../../renderer/text/shownText.ts'
import { applyTextCase } from '../../text/listsAndCase.ts'
import { ensureFontReady } from '../fonts/fontReadiness.ts'

const place = { id: '', name: '', x: 0, y: 0, rotation: 0, visible: true, opacity: 1, locked: false, zIndex: 0 }
const measure: Measurer = (
  words,
  { fontFamily, fontSize, fontWeight, lineHeight, letterSpacing, textCase },
  { w, h },
) => {
  const text = { content: applyTextCase(words, textCase), fontFamily, fontSize, fontWeight, lineHeight, letterSpacing }
  const layout = layoutTextLayer({ ...place, type: 'text', width: Math.max(0, w), height: Math.max(0, h), text })
  return {
    inkWidth: Math.max(layout.inkWidth, layout.widestWordWidth),
    inkHeight: layout.inkHeight,
    lines: layout.lines.length,
  }
}
export const createTextMeasurer = (): Measurer => measure
/** Measures with the layout that draws the slides. */
export const textEngine: TextEngine = { measure, fit: (layer) => ({ ...layer, ...computeFittedFontSize(layer) }) }
export const laidOutHeight = (layer: Layer): number =>
  layer.text?.content ? layoutTextLayer(shownTextLayer(layer)).inkHeight : 0

export interface FontFace {
  family: string
  weight: number | string
  style: string
}
type WithLayers = { variants: Record<string, { layers: readonly Layer[] }> }
export function collectPourFontFaces(slides: readonly WithLayers[]): FontFace[] {
  const faces = slides
    .flatMap((slide) => Object.values(slide.variants).flatMap(({ layers }) => layers.flatMap(({ text }) => text ?? [])))
    .filter(({ fontFamily }) => typeof fontFamily === 'string' && fontFamily)
    .map(({ fontFamily: family, fontWeight: weight = 400, fontStyle: style = 'normal' }) => ({ family, weight, style }))
  return [...new Map(faces.map((face) => [`${face.family.toLowerCase()}|${face.weight}|${face.style}`, face])).values()]
}

const fontWaitMs = 3000
/** Until the faces are there, words would be measured in another font. One that never comes isn't waited for. */
export async function ensurePourFontsReady(slides: readonly WithLayers[]): Promise<void> {
  const loads = collectPourFontFaces(slides).map(({ family, weight, style }) => ensureFontReady(family, weight, style))
  let timer: ReturnType<typeof setTimeout> | undefined
  await Promise.race([Promise.allSettled(loads), new Promise((resolve) => (timer = setTimeout(resolve, fontWaitMs)))])
  clearTimeout(timer)
}
