import type { Layer, TextRecord } from '../../layers/layer.ts'
import { fontGeneration } from '../../services/fonts/fontRegistry.ts'
import { measureInkExtents } from '../../services/fonts/fontMeasures.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { structuredTextToRuns } from '../../text/structuredText.ts'
import type { TextContext } from '../../text/textValue.ts'
import { inkAboveBaseline, inkBelowBaseline, measureFontBox, type MeasureStyle } from './measureText.ts'
import { layoutPlainLines, type LineBlock } from './plainLines.ts'
import { chordBandHeight, spaceBeforeLines } from './spacing.ts'
import { layoutStyledRuns } from './styledLines.ts'
import { areaLineWidth, getVectorLibraryGeneration } from './textArea.ts'
import {
  getEffectiveFontSize,
  getTextBoxGeometry,
  isTextLayer,
  layoutFields,
  type RunSegment,
  type TextLayer,
  type TextLayout,
} from './textLayout.ts'

export type LayoutContext = Pick<TextContext, 'primaryLanguage' | 'swatchResolver'>

export function measureStyleOf(text: TextRecord): MeasureStyle {
  const { features, axes, fontFallback } = layoutFields(text)
  return {
    family: text.fontFamily ?? '',
    size: getEffectiveFontSize(text),
    weight: text.fontWeight,
    style: text.fontStyle,
    letterSpacing: text.letterSpacing ?? 0,
    features,
    axes,
    fontFallback,
  }
}
type Block = LineBlock & { runSegments?: RunSegment[] }

function breakIntoLines({ text, ...layer }: TextLayer, content: string, style: MeasureStyle): Block {
  const { usableWidth, usableHeight } = getTextBoxGeometry({ ...layer, text })
  // A box that grows sideways follows its text only by whole pixels, and another screen's font may be a little wider.
  const lineWidth = usableWidth + (text.resize === 'auto-width' ? style.size / 2 : 0)
  const { area, listStyle } = layoutFields(text)
  const lineHeight = text.lineHeight ?? 1.2
  const wraps = text.wrap !== 'none'
  const pitch = style.size * lineHeight
  const shape = area?.enabled && wraps ? area.shape : undefined
  const widthOf = (line: number) =>
    shape ? areaLineWidth(shape, usableWidth, usableHeight, line * pitch, (line + 1) * pitch) : lineWidth
  const runs = text.structuredText ? structuredTextToRuns(text.structuredText) : []
  if (runs.some((run) => run.style)) return layoutStyledRuns({ runs, style, lineHeight, wraps, widthOf })
  return layoutPlainLines({ content, style, lineHeight, wraps, hangs: listStyle?.enabled === true, widthOf })
}

/** What the trim setting takes off the first line's top and the last line's bottom. */
function trimmed(text: TextRecord, content: string, style: MeasureStyle, block: LineBlock) {
  const { trim = 'none' } = text
  if (trim === 'none') return { above: 0, total: 0 }
  const ink = measureInkExtents(style.family, content, style.size, style.weight, style.style)
  const inkTop = ink ? Math.max(0, ink.inkTop) : block.capHeight
  const inkBottom = ink ? Math.max(0, -ink.inkBottom) : block.descent
  const top = trim === 'ascent-to-descent' ? inkTop : block.capHeight
  const bottom = trim === 'cap-to-baseline' ? 0 : inkBottom
  const above = Math.max(0, block.ascent - top)
  return { above, total: above + Math.max(0, block.descent - bottom) }
}

function baselineOf(block: Block, style: MeasureStyle, lineHeight: number) {
  // Styled lines are set from their own ascent; extra leading would make them jump beside plain text.
  const box = block.runSegments ? undefined : measureFontBox(style)
  if (!box) return { halfLeading: 0, drawnBaselineOffset: block.ascent }
  const halfLeading = Math.max(0, style.size * lineHeight - box.height) / 2
  return { halfLeading, drawnBaselineOffset: box.ascent + halfLeading }
}

interface Placement {
  usableHeight: number
  inkAbove: number
  inkBelow: number
  halfLeading: number
  drawnBaselineOffset: number
  band: number
  /** From the first baseline to the last. */
  baselineSpan: number
}
function verticalOffset({ text, pivotOverride }: TextLayer, trimAbove: number, at: Placement): number {
  const inkBlock = at.band + at.inkAbove + at.baselineSpan + at.inkBelow
  const aboveInk = at.drawnBaselineOffset - at.inkAbove
  if (text.verticalAlign === 'middle')
    return Math.max(0, (at.usableHeight - inkBlock) / 2) + at.band - aboveInk - trimAbove
  if (text.verticalAlign === 'bottom')
    return Math.max(0, at.usableHeight - at.inkBelow - at.drawnBaselineOffset - at.baselineSpan) - trimAbove
  const top = at.band - at.halfLeading - trimAbove
  return pivotOverride ? top - aboveInk + at.halfLeading : top
}

function horizontalOffset(align: string | undefined, room: number): number {
  if (align === 'center') return Math.max(0, room / 2)
  return align === 'right' ? Math.max(0, room) : 0
}

function findOverset(block: LineBlock, spaceBefore: readonly number[], usableHeight: number): TextLayout['overset'] {
  let [top, oversetLines, oversetChars] = [0, 0, 0]
  block.lines.forEach((line, index) => {
    top += spaceBefore[index]!
    if (usableHeight > 0 && top >= usableHeight) {
      oversetLines++
      oversetChars += Array.from(line.text).length
    }
    top += block.lineAdvance
  })
  return { isOverset: oversetLines > 0 || oversetChars > 0, oversetLines, oversetChars }
}

function justifyGap(text: TextRecord, lines: number, free: number): number {
  if (text.verticalAlign !== 'justify' || (text.resize ?? 'fixed') !== 'fixed' || lines < 2 || free <= 0) return 0
  const limit = layoutFields(text).verticalJustifyMaxGap ?? 0
  const gap = free / (lines - 1)
  return limit > 0 ? Math.min(gap, limit) : gap
}

/** Between the first and the last baseline, without extra spaces. Styled lines differ in height. */
const advancesBetween = (block: Block): number =>
  block.runSegments
    ? block.inkHeight - block.ascent - block.trailingDescent
    : (block.lines.length - 1) * block.lineAdvance

function computeLayout(layer: TextLayer, content: string): TextLayout {
  const { text } = layer
  const style = measureStyleOf(text)
  const { size, family, weight } = style
  const { inset, usableWidth, usableHeight } = getTextBoxGeometry(layer)
  const block = breakIntoLines(layer, content, style)
  const { lines } = block
  const band = chordBandHeight(text, size)
  const lineSpaceBefore = spaceBeforeLines(lines, text, content, size, band)
  const spacing = lineSpaceBefore.reduce((total, space) => total + space, 0)
  const inkHeight = block.inkHeight + spacing + band
  const blockHeight = block.blockHeight + spacing + band
  const trim = trimmed(text, content, style, block)
  const inkAbove = inkAboveBaseline(family, lines[0]!.text, size, block.ascent, block.capHeight, weight, style.style)
  const inkBelow = inkBelowBaseline(family, lines.at(-1)!.text, size, block.trailingDescent, weight, style.style)
  const baseline = baselineOf(block, style, text.lineHeight ?? 1.2)
  const baselineSpan = advancesBetween(block) + spacing
  const glyphOffset = {
    x: horizontalOffset(text.align, usableWidth - block.inkWidth),
    y: verticalOffset(layer, trim.above, { usableHeight, inkAbove, inkBelow, ...baseline, band, baselineSpan }),
  }
  return {
    lines,
    fontSize: size,
    inkWidth: block.inkWidth,
    inkWidthForAlign: block.inkWidth,
    inkHeight,
    inkBoxHeight: Math.max(0, inkHeight - Math.max(0, block.trailingDescent - inkBelow)),
    blockHeight,
    widestWordWidth: block.widestWordWidth,
    ascent: block.ascent,
    descent: block.descent,
    capHeight: block.capHeight,
    lineAdvance: block.lineAdvance,
    lineSpaceBefore,
    lineIndent: lines.map((line) => line.indent ?? 0),
    lineGap: justifyGap(text, lines.length, usableHeight - blockHeight),
    chordBand: band,
    glyphOffset,
    inkAbove,
    inkBelow,
    ...baseline,
    snugBox: {
      x: layer.x + inset.left + glyphOffset.x,
      y: layer.y + inset.top + glyphOffset.y,
      width: Math.ceil(block.inkWidth),
      height: Math.ceil(Math.max(0, inkHeight - trim.total)),
    },
    overset: findOverset(block, lineSpaceBefore, usableHeight),
    runSegments: block.runSegments,
  }
}

const cacheLimit = 800
const cache = new Map<string, TextLayout>()
let cacheGeneration = -1

/** Neither colours nor names: a layer that only changes its look keeps its layout. */
const layoutKeys = [
  'fontFamily',
  'fontSize',
  'fittedFontSize',
  'fontWeight',
  'fontStyle',
  'letterSpacing',
  'lineHeight',
  'paragraphSpacing',
  'align',
  'verticalAlign',
  'wrap',
  'trim',
  'resize',
  'verticalJustifyMaxGap',
  'textFit',
  'direction',
  'axes',
  'fontFallback',
  'features',
  'hyphenate',
  'locale',
  'area',
  'chordDisplay',
  'listStyle',
  'inset',
  'structuredText',
] as const

function cacheKey({ text, ...layer }: TextLayer, content: string, context: LayoutContext): string {
  const chords = (layoutFields(text).songLines ?? []).map((line) => line.chords?.map(({ position }) => position) ?? [])
  const { x, y, width, height, pivotOverride } = layer
  const fields = layoutKeys.map((key) => text[key])
  return JSON.stringify([content, context.primaryLanguage, x, y, width, height, pivotOverride, chords, fields])
}

const emptyText: TextRecord = { content: '', fontFamily: '', fontSize: 24 }

/**
 * Breaks a text into lines and measures them: the one layout for canvas, stills, exports and outputs. It takes the text
 * as it is; `shownTextLayer` gives it its list markers, letter case and language first.
 */
export function layoutTextLayer(layer: Layer, _canvasSize?: unknown, context: LayoutContext = {}): TextLayout {
  const generation = fontGeneration() + getVectorLibraryGeneration()
  if (generation !== cacheGeneration) cache.clear()
  cacheGeneration = generation
  const textLayer: TextLayer = isTextLayer(layer) ? layer : { ...layer, text: emptyText }
  const content = resolveTextContent(textLayer.text.content, context)
  const key = cacheKey(textLayer, content, context)
  const known = cache.get(key)
  cache.delete(key)
  const layout = known ?? computeLayout(textLayer, content)
  cache.set(key, layout)
  if (cache.size > cacheLimit) cache.delete(cache.keys().next().value!)
  return layout
}
