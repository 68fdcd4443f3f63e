import { createFill } from '../../fills/createFill.ts'
import type { Layer, ShapeRecord, TextRecord } from '../../layers/layer.ts'
import { generateUuid } from '../../model/ids.ts'
import { applyStyleToRange, buildStructuredText } from '../../text/structuredText.ts'
import type { TextStyle } from '../../text/textValue.ts'
import type { Dimension, OptionalColor, Page, PageElement, TextElement, TextRun } from './records.ts'

const unitsPerPoint = 12_700
export const pointsOf = ({ magnitude = 0, unit }: Dimension = {}): number =>
  unit === 'PT' ? magnitude : magnitude / unitsPerPoint

const unmappedKinds = {
  table: 'table',
  video: 'video',
  line: 'line',
  wordArt: 'word art',
  sheetsChart: 'chart',
  elementGroup: 'grouped shape',
}
const geometries: Record<string, string> = { RECTANGLE: 'rect', ROUND_RECTANGLE: 'rect', ELLIPSE: 'circle' }
const alignments: Record<string, string> = { CENTER: 'center', END: 'right', JUSTIFIED: 'justify' }

function hexOf(color: OptionalColor | undefined): string | undefined {
  const rgb = (color?.opaqueColor ?? color)?.rgbColor
  const digits = (share = 0) =>
    Math.round(share * 255)
      .toString(16)
      .padStart(2, '0')
  return rgb && `#${digits(rgb.red)}${digits(rgb.green)}${digits(rgb.blue)}`
}

/** `scale`: canvas pixels for a point. */
function boxOf({ size, transform = { scaleX: 1, scaleY: 1 } }: PageElement, scale: number) {
  const { scaleX: a = 0, shearY: b = 0, shearX: c = 0, scaleY: d = 0, translateX, translateY, unit } = transform
  const [across, down] = [pointsOf(size?.width) * scale, pointsOf(size?.height) * scale]
  const [width, height] = [across * Math.hypot(a, b), down * Math.hypot(c, d)]
  const x = pointsOf({ magnitude: translateX, unit }) * scale + (a * across + c * down - width) / 2
  const y = pointsOf({ magnitude: translateY, unit }) * scale + (b * across + d * down - height) / 2
  // Mirrored, the first axis points backwards though nothing is turned.
  const sign = a * d < b * c && a < 0 ? -1 : 1
  return { x, y, width, height, rotation: (Math.atan2(b * sign, a * sign) * 180) / Math.PI || 0 }
}

const styleOf = ({ style = {} }: TextRun, scale: number): TextStyle => ({
  fontFamily: style.fontFamily ?? 'Arial',
  fontSize: Math.round((pointsOf(style.fontSize) || 18) * scale),
  fontWeight: style.bold ? 'bold' : 'normal',
  fontStyle: style.italic ? 'italic' : 'normal',
  fill: hexOf(style.foregroundColor) ?? '#000000',
})

/** Undefined without words. The first run sets the look; the others keep what tells them from it. */
function textOf(elements: readonly TextElement[], scale: number): TextRecord | undefined {
  const runs = elements.flatMap(({ textRun, autoText }) => textRun ?? autoText ?? [])
  const first = runs.find(({ content }) => content?.trim())
  if (!first) return undefined
  // A vertical tab breaks the line within a paragraph.
  const content = runs
    .map((run) => run.content)
    .join('')
    .replaceAll('\v', '\n')
    .replace(/\n$/, '')
  const base = styleOf(first, scale)
  let [structuredText, start] = [buildStructuredText(content), 0]
  for (const run of runs) {
    const end = Math.min(content.length, start + (run.content?.length ?? 0))
    const own = Object.entries(styleOf(run, scale)).filter(([name, value]) => value !== base[name])
    if (own.length && end > start)
      structuredText = applyStyleToRange(structuredText, { start, end }, Object.fromEntries(own))
    start = end
  }
  const alignment = elements.find(({ paragraphMarker }) => paragraphMarker)?.paragraphMarker?.style?.alignment
  return {
    content,
    structuredText,
    fontFamily: base.fontFamily!,
    fontSize: base.fontSize!,
    fontWeight: base.fontWeight,
    fontStyle: base.fontStyle,
    fills: [createFill('color', { color: base.fill })],
    align: alignments[alignment ?? ''] ?? 'left',
    verticalAlign: 'middle',
    lineHeight: 1.2,
    letterSpacing: 0,
    resize: 'fixed',
  }
}

type Content = { type: 'text'; text: TextRecord } | { type: 'shape'; shape: ShapeRecord }
/** A text says why the element has no layers. A filled shape with words gives two: they might not be readable alone. */
function contentsOf(element: PageElement, scale: number): Content[] | string {
  const kind = Object.entries(unmappedKinds).find(([field]) => element[field])?.[1]
  if (kind) return `is a ${kind}, which isn't supported — rendered as part of the flattened background`
  const { image, shape: { shapeType = 'TEXT_BOX', text: body, shapeProperties } = {} } = element
  if (image && !image.contentUrl) return 'is an image without an address'
  if (image) {
    const fills = [createFill('image', { image: { src: image.contentUrl, fit: 'cover' } })]
    return [{ type: 'shape', shape: { type: 'rect', fills } }]
  }
  const text = textOf(body?.textElements ?? [], scale)
  if (!text && shapeType === 'TEXT_BOX') return []
  if (!text && !geometries[shapeType])
    return `(${shapeType}) isn't a supported geometry — rendered as part of the flattened background`
  const paint = shapeProperties?.shapeBackgroundFill
  const color = paint?.propertyState === 'NOT_RENDERED' ? undefined : hexOf(paint?.solidFill?.color)
  const shape = { type: geometries[shapeType] ?? 'rect', fills: color ? [createFill('color', { color })] : [] }
  const figure: Content[] = color || !text ? [{ type: 'shape', shape }] : []
  return text ? [...figure, { type: 'text', text }] : figure
}

export function mapGoogleSlidesPage({ pageElements = [], pageProperties }: Page, scale: number) {
  const layers: Layer[] = []
  /** What only Google's picture of the page can show. */
  const unmapped: string[] = []
  for (const element of pageElements) {
    const name = element.title || element.objectId || `Element ${layers.length + 1}`
    const contents = contentsOf(element, scale)
    const shared = { name, ...boxOf(element, scale), scaleX: 1, scaleY: 1, visible: true, opacity: 1, locked: false }
    if (typeof contents === 'string') unmapped.push(`"${name}" ${contents}`)
    else
      for (const content of contents) layers.push({ id: generateUuid(), zIndex: layers.length, ...shared, ...content })
  }
  const ground = pageProperties?.pageBackgroundFill
  const color = ground?.solidFill?.color
  return {
    layers,
    unmapped,
    backgroundColor: hexOf(color) ?? '#ffffff',
    hasThemeBackground: Boolean((color?.opaqueColor ?? color)?.themeColor),
    backgroundImageUrl: ground?.stretchedPictureFill?.contentUrl,
  }
}
