import { createFill } from '../../fills/createFill.ts'
import type { TextRecord } from '../../layers/layer.ts'
import { applyStyleToRange, buildStructuredText } from '../../text/structuredText.ts'
import type { TextStyle } from '../../text/textValue.ts'
import { fillElementOf, plainColorOf } from './paints.ts'
import type { SlideContext } from './slideContext.ts'
import { childrenOf, find, inherited, inheritedValue, isOn, numberOf, shareOf } from './xml.ts'
import type { Maybe, XmlElement } from './xml.ts'

const unitsPerPoint = 12_700
const usualLineHeight = 1.2
const alignments: Record<string, string> = { ctr: 'center', r: 'right', just: 'justify' }
const anchors: Record<string, TextRecord['verticalAlign']> = { t: 'top', b: 'bottom' }

interface Body {
  /** The shape, then the placeholders that it follows. */
  shapes: XmlElement[]
  /** Where the look of each level of paragraphs stands, nearest first. */
  listStyles: Maybe[]
  /** Canvas pixels for a point, with what the box shrank its text by. */
  pixelsPerPoint: number
  context: SlideContext
}
interface Run {
  text: string
  style: TextStyle
}

function paragraphProperties(paragraph: XmlElement, { listStyles }: Body): Maybe[] {
  const own = find(paragraph, 'a:pPr')
  return [own, ...listStyles.map((list) => find(list, `a:lvl${numberOf(own, 'lvl') + 1}pPr`))]
}

function familyOf(typeface: string | undefined, { theme }: SlideContext): string | undefined {
  if (!typeface?.startsWith('+')) return typeface
  const font = typeface.startsWith('+mj') ? 'a:majorFont' : 'a:minorFont'
  return find(theme, 'a:fontScheme', font, 'a:latin')?.attributes['typeface']
}

function styleOf(run: Maybe, levels: Maybe[], { shapes, pixelsPerPoint, context }: Body): TextStyle {
  const all = [find(run, 'a:rPr'), ...levels.slice(1).map((level) => find(level, 'a:defRPr'))]
  const [ofRun, ofShape, ...further] = all.map(fillElementOf)
  const paints = [ofRun, ofShape, find(shapes[0], 'p:style', 'a:fontRef'), ...further]
  const fill = paints.map((paint) => plainColorOf(paint, context)?.color).find(Boolean)
  const points = Number(inheritedValue(all, 'sz')) / 100
  const underline = (inheritedValue(all, 'u') ?? 'none') !== 'none'
  return {
    fontFamily: familyOf(inherited(all, 'a:latin')?.attributes['typeface'], context) || 'Arial',
    fontSize: points > 0 ? Math.round(points * pixelsPerPoint * 10) / 10 : 24,
    fontWeight: isOn(inheritedValue(all, 'b')) ? 'bold' : 'normal',
    fontStyle: isOn(inheritedValue(all, 'i')) ? 'italic' : 'normal',
    fill: fill ?? '#ffffff',
    ...(underline && { textDecoration: { underline } }),
    ...(inheritedValue(all, 'cap') === 'all' && { isInCapitals: true }),
  }
}

/** As letters: a text here has one kind of list for all its lines, a deck one for each paragraph. */
function markerOf(levels: Maybe[], counts: number[]): string {
  const isMarker = ({ tag }: XmlElement) => ['a:buNone', 'a:buChar', 'a:buAutoNum'].includes(tag)
  const marker = levels.flatMap((level) => level?.children ?? []).find(isMarker)
  const level = Math.min(8, Math.max(0, Math.round(numberOf(levels[0], 'lvl'))))
  const before = counts.splice(level)[0]
  if (marker?.tag === 'a:buChar') return level ? '– ' : '• '
  if (marker?.tag !== 'a:buAutoNum') return ''
  counts[level] = before === undefined ? numberOf(marker, 'startAt', 1) : before + 1
  return `${counts[level]}. `
}

function runsOf(paragraph: XmlElement, body: Body, counts: number[]): Run[] {
  const levels = paragraphProperties(paragraph, body)
  const runs = paragraph.children.flatMap((child) => {
    const isNumber = child.tag === 'a:fld' && child.attributes['type'] === 'slidenum'
    const written = isNumber ? String(body.context.slideNumber) : find(child, 'a:t')?.text
    const text = child.tag === 'a:br' ? '\n' : written
    if (!text) return []
    const { isInCapitals, ...style } = styleOf(child, levels, body)
    return { text: isInCapitals ? text.toUpperCase() : text, style }
  })
  const first = runs.find(({ text }) => text.trim())
  return first ? [{ ...first, text: markerOf(levels, counts) }, ...runs] : runs
}

/** Runs keep only what tells them from the whole, so that a new font or colour for the layer reaches them. */
function structure(content: string, runs: readonly Run[], base: TextStyle) {
  let [structured, start] = [buildStructuredText(content), 0]
  for (const { text, style } of runs) {
    const own = Object.entries(style).filter(([name, value]) => value !== base[name])
    const range = { start, end: start + text.length }
    if (own.length && text) structured = applyStyleToRange(structured, range, Object.fromEntries(own))
    start = range.end
  }
  return structured
}

function insetOf(boxes: Maybe[], scale: number) {
  const side = (name: string, usual: number) => Number(inheritedValue(boxes, name) ?? usual) * scale || 0
  return {
    left: side('lIns', 91_440),
    right: side('rIns', 91_440),
    top: side('tIns', 45_720),
    bottom: side('bIns', 45_720),
  }
}

/** Undefined for a shape without words. `masterStyle`: that of its kind of placeholder. */
export function textOfShape(shapes: XmlElement[], masterStyle: Maybe, context: SlideContext): TextRecord | undefined {
  const bodies = shapes.map((shape) => find(shape, 'p:txBody'))
  const boxes = bodies.map((one) => find(one, 'a:bodyPr'))
  const shrunk = find(boxes[0], 'a:normAutofit')
  const body: Body = {
    shapes,
    listStyles: [...bodies.map((one) => find(one, 'a:lstStyle')), masterStyle, context.defaultTextStyle],
    pixelsPerPoint: unitsPerPoint * context.scale * shareOf(shrunk, 'fontScale', 1),
    context,
  }
  const [paragraphs, counts] = [childrenOf(bodies[0], 'a:p'), [] as number[]]
  const lines = paragraphs.map((paragraph) => runsOf(paragraph, body, counts))
  const runs = lines.flatMap((line, index) => (index ? [{ text: '\n', style: {} }, ...line] : line))
  const content = runs.map(({ text }) => text).join('')
  if (!content.trim()) return undefined
  const longest = runs.reduce((most, run) => (run.text.trim().length > most.text.trim().length ? run : most))
  const { textDecoration: _decoration, ...base } = longest.style
  const levels = paragraphProperties(paragraphs[lines.findIndex((line) => line.includes(longest))]!, body)
  const spacing = shareOf(inherited(levels, 'a:lnSpc', 'a:spcPct'), 'val', 1) - shareOf(shrunk, 'lnSpcReduction')
  return {
    content,
    structuredText: structure(content, runs, base),
    fontFamily: base.fontFamily!,
    fontSize: base.fontSize!,
    fontWeight: base.fontWeight,
    fontStyle: base.fontStyle,
    fills: [createFill('color', { color: base.fill })],
    align: alignments[inheritedValue(levels, 'algn') ?? ''] ?? 'left',
    verticalAlign: anchors[inheritedValue(boxes, 'anchor') ?? 't'] ?? 'middle',
    lineHeight: Math.round(usualLineHeight * spacing * 100) / 100,
    letterSpacing: 0,
    resize: 'fixed',
    // Such boxes are as wide as their words in the deck's own font: in any other the last one would drop out of them.
    ...(inheritedValue(boxes, 'wrap') === 'none' && { wrap: 'none' as const }),
    inset: insetOf(boxes, context.scale),
  }
}
