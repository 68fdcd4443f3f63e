import type { UnitBox } from '../builds/unitBoxes.ts'
import { cssFontShorthand, withFontSettings } from '../../services/fonts/canvasFont.ts'
import { isRtlText } from '../../text/bidi.ts'
import { circleTextAnchor, measureCircleTextBounds, layoutTextOnCircle, type TextCircle } from './circleText.ts'
import type { GlyphSheet, TextSegment } from './glyphRaster.ts'
import { measureStyleOf } from './layoutTextLayer.ts'
import { fallbackRuns, measureLineWidth } from './measureText.ts'
import { placeSegments } from './outlines.ts'
import {
  getTextBoxGeometry,
  layoutFields,
  textDecorationOf,
  type RunSegment,
  type TextLayer,
  type TextLayout,
} from './textLayout.ts'

/** Letters to be painted, and where their box lies in the layer. */
export interface PlacedSheet extends GlyphSheet {
  origin: { x: number; y: number }
}
type FamilySegment = Pick<RunSegment, 'family' | 'size' | 'weight' | 'fontStyle'>

const paddingFor = (size: number): number => Math.ceil(0.3 * size) + 4

function fontOf({ text }: TextLayer, { family, size, weight, fontStyle: style }: FamilySegment): string {
  const { features, axes } = layoutFields(text)
  return cssFontShorthand(withFontSettings({ family, size, weight, style }, features, axes))
}

/** A run whose letters come from several families is drawn in as many pieces. */
function splitFamilies(layer: TextLayer, run: RunSegment, x: number): { text: string; family: string; x: number }[] {
  const { fontFallback } = layoutFields(layer.text)
  const pieces = fallbackRuns(run.text, { family: run.family, fontFallback })
  if (!pieces) return [{ text: run.text, family: run.family, x }]
  let at = x
  return pieces.map(({ text, family }) => {
    const piece = { text, family, x: at }
    const style = { ...measureStyleOf(layer.text), family, size: run.size, weight: run.weight, style: run.fontStyle }
    at += measureLineWidth(text, { ...style, fontFallback: undefined }) + run.letterSpacing
    return piece
  })
}

export const isRtlLayer = ({ text }: TextLayer, line: string): boolean =>
  text.direction === 'rtl' || (text.direction !== 'ltr' && isRtlText(line))

function drawnSegments(layer: TextLayer, run: RunSegment, x: number, baseline: number, line = run.text): TextSegment[] {
  const decoration = textDecorationOf(layer.text.textDecoration)
  return splitFamilies(layer, run, x).map((piece) => ({
    text: piece.text,
    x: piece.x,
    baseline,
    font: fontOf(layer, { ...run, family: piece.family }),
    fontSize: run.size,
    letterSpacing: run.letterSpacing,
    color: run.color,
    underline: run.underline ?? decoration.underline,
    strikethrough: run.strikethrough ?? decoration.strikethrough,
    isRtl: isRtlLayer(layer, line),
  }))
}

/** The letters of a laid-out text. Null when it has none. */
export function buildTextSegments(layer: TextLayer, layout: TextLayout): PlacedSheet | null {
  const { inset } = getTextBoxGeometry(layer)
  const origin = { x: inset.left + layout.glyphOffset.x, y: inset.top + layout.glyphOffset.y }
  const placed = placeSegments(layer, layout).filter(({ segment }) => segment.text.trim())
  if (!placed.length) return null
  const segments = placed.flatMap(({ segment, x, baseline }) =>
    drawnSegments(layer, segment, x - origin.x, baseline - origin.y),
  )
  const bottom = Math.max(...placed.map(({ segment, baseline }) => baseline - origin.y + segment.descent))
  const padding = paddingFor(Math.max(...placed.map(({ segment }) => segment.size)))
  return { segments, boxWidth: Math.max(1, layout.inkWidth), boxHeight: Math.max(1, bottom), padding, origin }
}

/** A sheet for each piece of a text in one style, to be painted as that piece looks in the whole. */
export function buildUnitSheets(
  layer: TextLayer,
  layout: TextLayout,
  whole: PlacedSheet,
  units: readonly UnitBox[],
  resolution: number,
): PlacedSheet[] {
  // On the pixels of the whole text: else the letters would turn softer whenever a build begins.
  const snap = (value: number, from: number) => from + Math.floor((value - from) * resolution) / resolution
  const lines = new Map(placeSegments(layer, layout).map((line) => [line.segment.lineIndex, line]))
  return units.map(({ lineIndex, text, width, x }) => {
    const { segment: run, x: lineX, baseline } = lines.get(lineIndex)!
    const [left, top] = [lineX + x, baseline - run.ascent]
    const origin = { x: snap(left, whole.origin.x), y: snap(top, whole.origin.y) }
    return {
      origin,
      segments: drawnSegments(layer, { ...run, text, width }, left - origin.x, baseline - origin.y, run.text),
      boxWidth: width + 1,
      boxHeight: run.ascent + run.descent + 1,
      padding: whole.padding,
      paintBox: {
        x: whole.origin.x - origin.x,
        y: whole.origin.y - origin.y,
        width: whole.boxWidth,
        height: whole.boxHeight,
      },
    }
  })
}

/** The letters of a text on a circle. Null when none can be placed. */
export function buildCircleSegments(layer: TextLayer): PlacedSheet | null {
  const { text, width, height } = layer
  const style = measureStyleOf(text)
  const circle = text['path'] as TextCircle
  const glyphs = layoutTextOnCircle(text.content as string, circle, style, text.align, { x: width / 2, y: height / 2 })
  if (!glyphs.length) return null
  const { ascent, descent, anchorY } = circleTextAnchor(style, circle.side)
  const bounds = measureCircleTextBounds(glyphs, ascent, descent, anchorY)
  const font = fontOf(layer, { family: style.family, size: style.size, weight: style.weight, fontStyle: style.style })
  const segments = glyphs.map((glyph): TextSegment => ({
    text: glyph.char,
    x: -glyph.width / 2,
    baseline: ascent - anchorY * (ascent + descent),
    font,
    fontSize: style.size,
    isRtl: isRtlText(glyph.char),
    rotation: glyph.rotation,
    anchor: { x: glyph.x - bounds.x, y: glyph.y - bounds.y },
  }))
  const { width: boxWidth, height: boxHeight } = bounds
  return { segments, boxWidth, boxHeight, padding: paddingFor(style.size), origin: { x: bounds.x, y: bounds.y } }
}
