import type { Measurer, TextEngine } from '../../content/pour/textSlots.ts'
import { facesOf } from '../../content/projection/fontPins.ts'
import type { Layer } from '../../layers/layer.ts'
import { computeFittedFontSize, measureTextForAutoSize } from '../../renderer/text/fitText.ts'
import { layoutTextLayer } from '../../renderer/text/layoutTextLayer.ts'
import { shownTextLayer } from '../../renderer/text/shownText.ts'
import { applyTextCase } from '../../text/listsAndCase.ts'
import { ensureFontReady } from '../fonts/fontReadiness.ts'
import { getRegisteredParsedFont } from '../fonts/fontRegistry.ts'
import { fingerprintOf } from '../../model/contentFingerprints.ts'
import type { FontPin } from '../../model/records.ts'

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
export const textEngine: TextEngine = {
  measure,
  fit: (layer, activeLanguage = '') => ({
    ...layer,
    ...computeFittedFontSize(layer, (one) => measureTextForAutoSize(one, { activeLanguage })),
  }),
}
export const laidOutHeight = (layer: Layer): number =>
  layer.text?.content ? layoutTextLayer(shownTextLayer(layer)).inkHeight : 0

type WithLayers = { variants: Record<string, { layers: readonly Layer[] }> }
export const collectPourFontFaces = (slides: readonly WithLayers[]): FontPin[] =>
  facesOf(slides.flatMap(({ variants }) => Object.values(variants).flatMap(({ layers }) => layers)))

/** A font file's first table holds the checksum of all of it. */
function pinned(face: FontPin): FontPin {
  const head = getRegisteredParsedFont(face.family, face.weight, face.style)?.table('head')
  return head ? { ...face, binaryHash: fingerprintOf([...head]).slice(0, 16) } : face
}
const fontWaitMs = 3000
/** Loads faces and answers those that can be measured with. One that doesn't come isn't waited for. */
export async function readyFaces(faces: readonly FontPin[]): Promise<FontPin[]> {
  const ready = new Set<FontPin>()
  const loads = faces.map(
    async (face) => (await ensureFontReady(face.family, face.weight, face.style)) && ready.add(face),
  )
  let timer: ReturnType<typeof setTimeout> | undefined
  await Promise.race([Promise.all(loads), new Promise((resolve) => (timer = setTimeout(resolve, fontWaitMs)))])
  clearTimeout(timer)
  return [...ready].map(pinned)
}
/** Until the faces are there, words would be measured in another font. */
export async function ensurePourFontsReady(slides: readonly WithLayers[]): Promise<void> {
  await readyFaces(collectPourFontFaces(slides))
}
