import type { Layer } from '../../layers/layer.ts'
import { getRegisteredParsedFont } from '../../services/fonts/fontRegistry.ts'
import type { ParsedFont, ShapeSettings } from '../../services/fonts/parsedFont.ts'
import { axisTags, featureTags } from '../../text/fontOptions.ts'
import {
  appendGlyphPath,
  glyphPathBox,
  glyphPathToPathData,
  mapGlyphPath,
  orderContoursByArea,
  type Box,
  type GlyphPath,
} from '../../text/glyphPath.ts'
import { circleTextAnchor, fromGlyph, layoutTextOnCircle, type TextCircle } from './circleText.ts'
import { decorationBars } from './decorationBars.ts'
import { layoutTextLayer, measureStyleOf } from './layoutTextLayer.ts'
import { shownTextLayer } from './shownText.ts'
import { unionOfRects } from './textBoxRects.ts'
import { baseTextColor, type ResolveColor } from './textColors.ts'
import { DEFAULT_TEXT_FAMILY } from './textCss.ts'
import {
  getTextBoxGeometry,
  isTextLayer,
  layoutFields,
  textDecorationOf,
  type RunSegment,
  type TextLayer,
  type TextLayout,
} from './textLayout.ts'
import { emptyLineOf, positionTextSegments } from './textLines.ts'
import { bendPath } from './warpPath.ts'
import { warpOf } from './textWarp.ts'

export interface OutlineRun {
  pathData: string
  color: string
  /** The colour came from a styled stretch of the text, not from the layer's fills. */
  styled: boolean
}
export interface TextOutlines {
  runs: OutlineRun[]
  /** From the layer's corner. */
  bounds: Box
}

/** Why a layer has no outlines; null when it has. */
export const textOutlineRefusal = (layer: Layer): string | null =>
  isTextLayer(layer) ? null : 'Only text can be converted to outlines.'

/** A shaped stretch as an outline in layer pixels. With a target width, its letters are spread to span it. */
export function shapeRunOutline(
  font: ParsedFont,
  text: string,
  size: number,
  letterSpacing: number,
  x: number,
  baseline: number,
  targetWidth?: number,
  settings?: ShapeSettings,
): GlyphPath {
  const scale = size / font.unitsPerEm
  const glyphs = font.shape(text, settings)
  const gaps = glyphs.length - 1
  const natural = glyphs.reduce((total, glyph) => total + glyph.advance, 0) * scale + letterSpacing * gaps
  const spacing = letterSpacing + (targetWidth && targetWidth > 0 && gaps > 0 ? (targetWidth - natural) / gaps : 0)
  const path: GlyphPath = { cmds: [], crds: [] }
  let pen = x
  for (const glyph of glyphs) {
    const contours = orderContoursByArea(font.outline(glyph))
    const place = (px: number, py: number): [number, number] => [
      pen + (px + glyph.dx) * scale,
      baseline - (py + glyph.dy) * scale,
    ]
    appendGlyphPath(path, mapGlyphPath(contours, place))
    pen += glyph.advance * scale + spacing
  }
  return path
}

/** The styled runs of a layout; of plain text, its lines. */
export function segmentsOf({ text }: TextLayer, layout: TextLayout): RunSegment[] {
  if (layout.runSegments?.length) return layout.runSegments
  let startIndex = 0
  return layout.lines.map((line, lineIndex) => {
    const start = startIndex
    startIndex += line.text.length + 1
    return {
      lineIndex,
      x: 0,
      width: line.inkWidth,
      text: line.text,
      family: text.fontFamily || DEFAULT_TEXT_FAMILY,
      size: layout.fontSize,
      weight: text.fontWeight,
      fontStyle: text.fontStyle,
      letterSpacing: text.letterSpacing ?? 0,
      ascent: layout.drawnBaselineOffset,
      descent: layout.descent,
      startIndex: start,
      endIndex: start + line.text.length,
    }
  })
}

/** Segments with their places in the layer's box, as they are drawn. */
export function placeSegments(layer: TextLayer, layout: TextLayout) {
  const { inset } = getTextBoxGeometry(layer)
  const { text } = layer
  const spaces = layout.lineSpaceBefore.map((space, index) => space + (index ? layout.lineGap : 0))
  const widths = layout.lines.map((line) => line.inkWidth)
  const [lineHeight, align] = [text.lineHeight ?? 1.2, text.align ?? 'left']
  const segments = segmentsOf(layer, layout)
  const empty = emptyLineOf(layout)
  const { inkWidth, lineIndent } = layout
  return positionTextSegments(segments, widths, inkWidth, lineHeight, align, spaces, lineIndent, empty).map(
    (placed) => ({
      ...placed,
      x: placed.x + inset.left + layout.glyphOffset.x,
      baseline: placed.baseline + inset.top + layout.glyphOffset.y,
    }),
  )
}

/** Letters that the page takes from another font would come out as empty boxes. */
const canOutline = (font: ParsedFont, text: string): boolean =>
  Array.from(text).every((char) => /[\s\p{Cf}\p{Mn}]/u.test(char) || font.covers(char.codePointAt(0)!))

function appendBars(path: GlyphPath, { text }: TextLayer, segment: RunSegment, x: number, baseline: number): void {
  const right = x + segment.width
  const whole = textDecorationOf(text.textDecoration)
  const { underline = whole.underline, strikethrough = whole.strikethrough, size } = segment
  for (const { y, height } of decorationBars({ underline, strikethrough }, size)) {
    const [top, bottom] = [baseline + y, baseline + y + height]
    appendGlyphPath(path, { cmds: ['M', 'L', 'L', 'L', 'Z'], crds: [x, top, right, top, right, bottom, x, bottom] })
  }
}

const emptyOutlines = ({ width, height }: Layer): TextOutlines => ({
  runs: [],
  bounds: { x: 0, y: 0, width, height },
})
const settingsOf = ({ text }: TextLayer): ShapeSettings => ({
  features: featureTags(layoutFields(text).features),
  axes: axisTags(layoutFields(text).axes),
})

/** A text layer as paths, one for each colour. Null when it can't be outlined or a font is not ready. */
export function buildTextOutlinePaths(
  layer: Layer,
  language: string | undefined,
  resolveColor: ResolveColor,
): TextOutlines | null {
  if (textOutlineRefusal(layer)) return null
  const shown = shownTextLayer(layer, { activeLanguage: language, primaryLanguage: language }) as TextLayer
  if (shown.text['path'])
    return buildCircleTextOutlinePaths(shown, shown.text.content as string, language, resolveColor)
  const placed = placeSegments(shown, layoutTextLayer(shown)).filter(({ segment }) => segment.text.trim())
  if (!placed.length) return emptyOutlines(layer)
  const groups = new Map<string | undefined, GlyphPath>()
  for (const { segment, x, baseline } of placed) {
    const { family, weight, fontStyle, size, letterSpacing, width, text, color } = segment
    const font = getRegisteredParsedFont(family, weight, fontStyle)
    if (!font || !canOutline(font, text)) return null
    const outline = shapeRunOutline(font, text, size, letterSpacing, x, baseline, width, settingsOf(shown))
    const group = groups.get(color) ?? { cmds: [], crds: [] }
    groups.set(color, group)
    appendGlyphPath(group, outline)
    appendBars(group, shown, segment, x, baseline)
  }
  const warp = warpOf(shown.text['warp'], layer.width, layer.height)
  const paths = Array.from(groups, ([color, path]) => ({
    color,
    path: warp ? bendPath(path, warp, layer.width, layer.height) : path,
  }))
  return {
    runs: paths.map(({ color, path }) => ({
      pathData: glyphPathToPathData(path),
      color: color ?? baseTextColor(shown.text.fills, resolveColor),
      styled: color !== undefined,
    })),
    bounds: unionOfRects(paths.flatMap(({ path }) => glyphPathBox(path) ?? [])) ?? emptyOutlines(layer).bounds,
  }
}

export function buildCircleTextOutlinePaths(
  layer: Layer,
  text: string,
  language: string | undefined,
  resolveColor: ResolveColor,
): TextOutlines | null {
  const shown = shownTextLayer(layer, { content: text, activeLanguage: language }) as TextLayer
  const style = measureStyleOf(shown.text)
  const circle = shown.text['path'] as TextCircle
  const centre = { x: layer.width / 2, y: layer.height / 2 }
  const glyphs = layoutTextOnCircle(shown.text.content as string, circle, style, shown.text.align, centre)
  if (!glyphs.length) return emptyOutlines(layer)
  const font = getRegisteredParsedFont(style.family || DEFAULT_TEXT_FAMILY, style.weight, style.style)
  if (!font || !canOutline(font, shown.text.content as string)) return null
  const { ascent, descent, anchorY } = circleTextAnchor(style, circle.side)
  const baseline = ascent - anchorY * (ascent + descent)
  const path: GlyphPath = { cmds: [], crds: [] }
  for (const glyph of glyphs) {
    const outline = shapeRunOutline(font, glyph.char, style.size, 0, -glyph.width / 2, baseline, 0, settingsOf(shown))
    appendGlyphPath(
      path,
      mapGlyphPath(outline, (x, y) => fromGlyph(glyph, x, y)),
    )
  }
  const color = baseTextColor(shown.text.fills, resolveColor)
  return {
    runs: [{ pathData: glyphPathToPathData(path), color, styled: false }],
    bounds: glyphPathBox(path) ?? emptyOutlines(layer).bounds,
  }
}
