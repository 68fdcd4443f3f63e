import { roleFromName } from '../../../content/pour/inferRoles.ts'
import { createFill } from '../../../fills/createFill.ts'
import type { Fill, GradientFill } from '../../../fills/fill.ts'
import type { Layer, ShapeRecord, TextRecord } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { decodeName } from '../../projectFolder/assets/assetSources.ts'
import { getMimeTypeFromFilename } from '../../projectFolder/assets/mediaTypes.ts'
import { generateUuid } from '../../../model/ids.ts'
import { applyShadowsToFx } from '../../../model/layerShadows.ts'
import { hexOfColor, hexOfRgb, mirrorAngle } from '../colors.ts'
import { parseSimpleRtf, type ParsedRtfText } from '../rtf/parseSimpleRtf.ts'
import {
  Capitalization,
  GradientType,
  LineMaskStyle,
  MediaScaleBehavior,
  ShapeType,
  UrlRoot,
  VerticalAlignment,
} from '../schema/enumerations.ts'
import type { MediaElement } from '../schema/media.ts'
import type { Gradient, Url } from '../schema/shared.ts'
import type { Graphics_Element, ElementFill } from '../schema/slides.ts'
import type { TextLineMask } from '../schema/text.ts'
import { chordsAmongWords } from './chordText.ts'

type BaseLayer = Omit<Layer, 'type'>

const shapeKinds: Record<number, string> = {
  [ShapeType.TYPE_ELLIPSE]: 'circle',
  [ShapeType.TYPE_ISOSCELES_TRIANGLE]: 'triangle',
  [ShapeType.TYPE_RIGHT_TRIANGLE]: 'right-triangle',
  [ShapeType.TYPE_RHOMBUS]: 'rhombus',
  [ShapeType.TYPE_STAR]: 'star',
  [ShapeType.TYPE_POLYGON]: 'polygon',
  [ShapeType.TYPE_RIGHT_ARROW]: 'arrow',
  [ShapeType.TYPE_DOUBLE_ARROW]: 'double-arrow',
  [ShapeType.TYPE_ROUNDED_RECTANGLE]: 'rounded-rect',
}
const shapeTypeName = (type: number = ShapeType.TYPE_RECTANGLE): string => shapeKinds[type] ?? 'rect'
const lineScopes: Record<number, Fill['scope']> = {
  [LineMaskStyle.LINE_MASK_STYLE_LINE_WIDTH]: 'lines',
  [LineMaskStyle.LINE_MASK_STYLE_MAX_LINE_WIDTH]: 'lines-uniform',
  [LineMaskStyle.LINE_MASK_STYLE_FULL_WIDTH]: 'lines-full',
}
const verticalAligns: Record<number, TextRecord['verticalAlign']> = {
  [VerticalAlignment.VERTICAL_ALIGNMENT_TOP]: 'top',
  [VerticalAlignment.VERTICAL_ALIGNMENT_BOTTOM]: 'bottom',
}
const fits: Record<number, string> = {
  [MediaScaleBehavior.SCALE_BEHAVIOR_FIT]: 'contain',
  [MediaScaleBehavior.SCALE_BEHAVIOR_STRETCH]: 'fill',
}

/** The name of a file in the bundle, an absolute path, or an address. */
function mediaReference(url: Url | undefined): string {
  const { absoluteString: address = '', relativePath = '', local } = url ?? {}
  if (!address || local?.root === UrlRoot.ROOT_CURRENT_RESOURCE) return local?.path || relativePath || address
  if (!/^file:/i.test(address)) return address
  return decodeName(address.replace(/^file:\/\/(localhost)?/i, '')).replace(/^\/([a-z]:)/i, '$1')
}

/** Nothing for a sound, a camera or a web page. */
export function importMediaFill(media: MediaElement | undefined): Fill | undefined {
  const src = mediaReference(media?.url)
  if (!media || !src || media.audio || media.liveVideo || media.webContent) return undefined
  const drawing = (media.image ?? media.video)?.drawing
  const fit = (drawing && fits[drawing.scaleBehavior]) ?? 'cover'
  const isVideo = media.video !== undefined || getMimeTypeFromFilename(src).startsWith('video/')
  return isVideo
    ? createFill('video', { video: { src, fit, playbackMode: 'loop', muted: true } })
    : createFill('image', { image: { src, fit } })
}

const importGradient = ({ type, angle, stops }: Gradient): GradientFill => ({
  enabled: true,
  type: type === GradientType.TYPE_RADIAL ? 'radial' : 'linear',
  angle,
  colorStops: stops.map(({ position, color }) => ({
    offset: position,
    color: hexOfColor(color),
    opacity: color?.alpha ?? 1,
  })),
})

/** A fill that is switched off still holds its colour. */
function importElementFill(fill: ElementFill | undefined): Fill | undefined {
  if (!fill?.enable) return undefined
  if (fill.color) return createFill('color', { color: hexOfColor(fill.color), opacity: fill.color.alpha })
  if (fill.gradient?.stops.length) return createFill('gradient', { gradient: importGradient(fill.gradient) })
  return importMediaFill(fill.media)
}

function importLineMask(mask: TextLineMask | undefined) {
  if (!mask) return undefined
  const { widthOffset: padX, heightOffset: padY, horizontalOffset: offsetX, verticalOffset: offsetY } = mask
  return {
    backgroundScope: (mask.enabled && lineScopes[mask.maskStyle]) || 'box',
    backgroundAdjust: { padX, padY, offsetX, offsetY },
  }
}

function importTextElement(element: Graphics_Element, parsed: ParsedRtfText, base: BaseLayer): Layer {
  const { verticalAlignment, margins, attributes } = element.text!
  const chorded = chordsAmongWords(element.text!, base.id)
  const background = importLineMask(element.textLineMask)
  const box = importElementFill(element.fill)
  const boxFills = box
    ? [{ ...box, scope: background?.backgroundScope ?? 'box', adjust: background?.backgroundAdjust }]
    : []
  const text: TextRecord = {
    content: chorded?.text ?? parsed.text,
    ...(chorded && { songLines: chorded.songLines }),
    fontFamily: parsed.fontFamily,
    fontSize: parsed.fontSize,
    fontWeight: parsed.bold ? 'bold' : 'normal',
    fontStyle: parsed.italic ? 'italic' : 'normal',
    fills: [...boxFills, createFill('color', { color: hexOfRgb(parsed.color) })],
    align: parsed.alignment,
    verticalAlign: verticalAligns[verticalAlignment] ?? 'middle',
    resize: 'fixed',
    lineHeight: 1.2,
    letterSpacing: 0,
    ...(attributes?.capitalization === Capitalization.CAPITALIZATION_ALL_CAPS && { textCase: 'upper' }),
    ...(margins && { inset: { top: margins.top, right: margins.right, bottom: margins.bottom, left: margins.left } }),
    ...background,
  }
  const inferredRole = roleFromName(element.name)
  return { ...base, type: 'text', text, ...(inferredRole && { inferredRole }) }
}

function shapeParameters({ path }: Graphics_Element, type: string, { width, height }: Size): Partial<ShapeRecord> {
  const { roundedRectangle, polygon, star } = path?.shape ?? {}
  const roundness = roundedRectangle?.roundness ?? 0
  // Below 1 it is a share of the shorter side.
  if (type === 'rounded-rect') return { cornerRadius: roundness < 1 ? roundness * Math.min(width, height) : roundness }
  if (type === 'polygon') return { numSides: polygon?.numberSides || 6 }
  return type === 'star' ? { numPoints: star?.numberPoints || 5, innerRadius: star?.innerRadius || 0.5 } : {}
}

function importShapeElement(element: Graphics_Element, fill: Fill | undefined, base: BaseLayer): Layer {
  const { stroke, path } = element
  const type = shapeTypeName(path?.shape?.type)
  const line = stroke?.enable && {
    strokeEnabled: true,
    stroke: hexOfColor(stroke.color),
    strokeWidth: stroke.width || 1,
  }
  const shape = { type, fills: fill ? [fill] : [], ...shapeParameters(element, type, base), ...line }
  return { ...base, type: 'shape', shape }
}

function importShadow({ shadow: own, text }: Graphics_Element, layerId: string): Pick<Layer, 'effects'> {
  const shadow = [text?.shadow, own].find((one) => one?.enable)
  if (!shadow) return {}
  const { color, radius: blur, offset: distance, angle, opacity } = shadow
  const look = { color: hexOfColor(color), blur, distance, angle: mirrorAngle(angle), opacity }
  return { effects: applyShadowsToFx({}, [{ id: `shadow-${layerId}`, enabled: true, scope: 'glyph', ...look }]) }
}

export function importElement(element: Graphics_Element, slide: Size, zIndex: number): Layer | null {
  const { uuid, name, bounds, rotation, opacity, locked, text } = element
  const id = uuid?.string || generateUuid()
  const { x = 0, y = 0 } = bounds?.origin ?? {}
  const { width, height } = bounds?.size ?? slide
  const place = { x, y, width, height, rotation, zIndex }
  const base = { id, name: name || 'Element', ...place, opacity, locked, visible: true, ...importShadow(element, id) }
  const parsed = text?.rtfData.length ? parseSimpleRtf(text.rtfData) : null
  const fill = importElementFill(element.fill)
  // Pictures and shapes carry a text too, which is empty.
  const isPlainShape = !parsed?.text && fill !== undefined && !element.textLineMask?.enabled
  if (parsed && !isPlainShape) return importTextElement(element, parsed, base)
  return fill || element.path?.shape ? importShapeElement(element, fill, base) : null
}
