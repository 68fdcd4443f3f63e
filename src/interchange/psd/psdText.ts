import type { LayerTextData, TextStyle, Warp } from 'ag-psd'
import { decomposeMatrix } from '../../geometry/transform.ts'
import type { TextWarp } from '../../geometry/warp.ts'
import type { ManifestLayer, ManifestTextContent } from '../../hooks/editorStore/legacy/manifestLayer.ts'
import { measureTextOnCanvas, resolvePsdFont, type PsdFace } from './psdFonts.ts'
import { psdColorToHex, type Box } from './psdValues.ts'

type Font = PsdFace & { size: number; raw_name: string }
type TextContent = ManifestTextContent & { text: string; font: Font; lineHeight: number }
const allCapitals = 2
const leastAngle = 0.05
const withLineFeeds = (text: string) => text.replace(/\r\n?/g, '\n').replaceAll('\u0003', '\n')

async function fontOf({ font, fontSize = 16, fauxBold, fauxItalic }: TextStyle, scale: number): Promise<Font> {
  const name = font?.name ?? 'Arial'
  const { family, weight, style } = await resolvePsdFont(name)
  const size = Math.round(fontSize * scale * 10) / 10
  return { family, size, weight: fauxBold ? 700 : weight, style: fauxItalic ? 'italic' : style, raw_name: name }
}

function lineHeightOf({ autoLeading, leading, fontSize = 16 }: TextStyle, automatic = 1.2): number {
  const [factor, most] = autoLeading === false && leading !== undefined ? [leading / fontSize, 10] : [automatic, 5]
  return factor > 0.5 && factor < most ? factor : 1.2
}

function warpOf({ style = 'none', value, perspective, perspectiveOther }: Warp = {}): TextWarp | undefined {
  if (style === 'none') return undefined
  const kind = style === 'cylinder' ? 'bulge' : style.replace(/[A-Z]/, (capital) => `-${capital.toLowerCase()}`)
  return { kind, bend: value, horizontalDistortion: perspective, verticalDistortion: perspectiveOther }
}

async function runsOf({ text, style, styleRuns = [] }: LayerTextData, scale: number) {
  const runs: NonNullable<ManifestTextContent['textRuns']> = []
  const placeOf = (offset: number) => withLineFeeds(text.slice(0, offset)).length
  let offset = 0
  for (const run of styleRuns) {
    const own = { ...style, ...run.style }
    const range = { start_index: placeOf(offset), end_index: placeOf(offset + run.length) }
    runs.push({ ...range, font: await fontOf(own, scale), color: psdColorToHex(own.fillColor) })
    offset += run.length
  }
  return runs
}

export async function mapPsdTextContent(text: LayerTextData, scale: number): Promise<TextContent> {
  // What differs between the runs is missing from the text's own style.
  const style = { ...text.style, ...text.styleRuns?.[0]?.style }
  const { justification = 'left', autoLeading } = { ...text.paragraphStyle, ...text.paragraphStyleRuns?.[0]?.style }
  const lines = [style.underline && 'underline', style.strikethrough && 'line-through']
  const runs = await runsOf(text, scale)
  return {
    text: withLineFeeds(text.text),
    font: await fontOf(style, scale),
    color: psdColorToHex(style.fillColor),
    alignment: justification.startsWith('justify') ? 'justify' : justification,
    verticalAlign: 'top',
    lineHeight: lineHeightOf(style, autoLeading),
    formatting: {
      letterSpacing: style.tracking === undefined ? undefined : style.tracking / 1000,
      textDecoration: lines.filter(Boolean).join(' ') || undefined,
      textTransform: style.fontCaps === allCapitals ? 'uppercase' : undefined,
      ligatures: style.ligatures,
    },
    warp: warpOf(text.warp),
    textRuns: runs.length > 1 ? runs : undefined,
  }
}

/** The ink of each line, with every stretch in its own font. */
async function measureLines({ text, font, textRuns, formatting }: TextContent) {
  const spacing = (formatting?.letterSpacing ?? 0) * font.size
  const lines = [{ width: 0, ascent: 0, descent: 0 }]
  for (const run of textRuns ?? [{ start_index: 0, end_index: text.length, font }]) {
    const face = { ...font, ...run.font } as Font
    const words = text.slice(run.start_index, run.end_index)
    for (const [at, piece] of (formatting?.textTransform ? words.toUpperCase() : words).split('\n').entries()) {
      if (at > 0) lines.push({ width: 0, ascent: 0, descent: 0 })
      const [line, ink] = [lines.at(-1)!, await measureTextOnCanvas(piece, face, face.size, spacing)]
      line.width += ink.width
      line.ascent = Math.max(line.ascent, ink.ascent)
      line.descent = Math.max(line.descent, ink.descent)
    }
  }
  return lines
}

/** The box from the text's origin, before it is turned; `y` is the first baseline. */
async function boxOfText(text: LayerTextData, content: TextContent, scale: number): Promise<Box & { ascent: number }> {
  const { font, lineHeight, alignment } = content
  const lines = await measureLines(content)
  const ascent = lines[0]!.ascent || font.size * 0.8
  if (text.shapeType === 'box' && text.boxBounds) {
    const [left = 0, top = 0, right = 0, bottom = 0] = text.boxBounds.map((edge) => edge * scale)
    // A paragraph's first line hangs from the top of its box by its tall letters.
    const tall = await measureTextOnCanvas('d', font, font.size)
    return { x: left, y: top + tall.ascent, width: right - left, height: bottom - top, ascent }
  }
  const width = Math.ceil(Math.max(...lines.map((line) => line.width)) + 4)
  const height = Math.ceil(ascent + (lines.length - 1) * lineHeight * font.size + lines.at(-1)!.descent)
  const before = { center: 0.5, right: 1 }[alignment ?? ''] ?? 0
  return { x: -width * before, y: 0, width, height: Math.max(1, height), ascent }
}

/** A text layer stands, and turns, at the start of its first baseline. */
export async function mapPsdText(text: LayerTextData, drawn: Box): Promise<Partial<ManifestLayer> & { bounds: Box }> {
  const matrix = text.transform && text.transform.length >= 6 ? text.transform : [1, 0, 0, 1, drawn.x, drawn.y]
  const [a = 1, b = 0, c = 0, d = 1] = matrix
  const { translateX, translateY, scaleX, rotation, skewX } = decomposeMatrix(matrix)
  const scale = Math.abs(scaleX) || 1
  const content = await mapPsdTextContent(text, scale)
  const { x, y, width, height, ascent } = await boxOfText(text, content, scale)
  return {
    type: 'text',
    content,
    textMode: text.shapeType === 'box' ? 'box' : 'point',
    bounds: { x: translateX + (a * x + c * y) / scale, y: translateY + (b * x + d * y) / scale, width, height },
    pivotOverride: { x: 0, y: ascent },
    ...(Math.abs(rotation) > leastAngle && { rotation }),
    ...(Math.abs(skewX) > leastAngle && { skewX }),
    ...(scaleX < 0 && { flipHorizontal: true }),
  }
}
