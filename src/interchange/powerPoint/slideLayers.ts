import type { Fill } from '../../fills/fill.ts'
import { applyMatrix, combineMatrices, getLayerMatrix, type Matrix } from '../../geometry/transform.ts'
import type { Layer, ShapeRecord } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { createBackgroundLayer } from '../../services/projectFolder/assets/mediaLayers.ts'
import { generateUuid } from '../../model/ids.ts'
import type { DeckPart } from './deckPackage.ts'
import { fillElementOf, fillsOf, pictureFill, pictureIdOf, plainColorOf, styleReference } from './paints.ts'
import type { SlideContext } from './slideContext.ts'
import { withNeededStandIns } from './standIns.ts'
import { textOfShape } from './textBody.ts'
import { degreesOf, find, inherited, isOff, isOn, numberOf, shareOf, type Maybe, type XmlElement } from './xml.ts'

/** Where an element stands: in which part, and how the groups around it place it on the canvas. */
interface Place {
  part: DeckPart
  matrix: Matrix
  context: SlideContext
}
const shapeKinds: Record<string, string> = {
  rect: 'rect',
  roundRect: 'rounded-rect',
  ellipse: 'circle',
  triangle: 'triangle',
  rtTriangle: 'right-triangle',
  diamond: 'rhombus',
  hexagon: 'hexagon',
  chevron: 'chevron',
  rightArrow: 'arrow',
  leftRightArrow: 'double-arrow',
  star5: 'star',
}

const treeOf = (part: DeckPart | undefined) => find(part?.root, 'p:cSld', 'p:spTree')
const factsOf = (element: XmlElement) => element.children.find(({ tag }) => tag.startsWith('p:nv'))
const nameOf = (element: XmlElement) => find(factsOf(element), 'p:cNvPr')?.attributes['name']
const placeholderOf = (element: XmlElement) => find(factsOf(element), 'p:nvPr', 'p:ph')?.attributes

/** A master has one title, one body and the small fields at the foot. */
function placeholderKind(type = 'body'): string {
  if (type === 'title' || type === 'ctrTitle') return 'title'
  return ['dt', 'ftr', 'sldNum'].includes(type) ? type : 'body'
}

/** The element, then the placeholders of layout and master from which it has what it doesn't say itself. */
function withPlaceholders(element: XmlElement, { layout, master }: SlideContext): XmlElement[] {
  const own = placeholderOf(element)
  if (!own) return [element]
  const listed = (part: DeckPart | undefined) => treeOf(part)?.children.filter(placeholderOf) ?? []
  const isOfKind = (other: XmlElement) =>
    placeholderKind(placeholderOf(other)!['type']) === placeholderKind(own['type'])
  const inLayout =
    listed(layout).find((one) => placeholderOf(one)!['idx'] === own['idx']) ?? listed(layout).find(isOfKind)
  return [element, inLayout, listed(master).find(isOfKind)].filter((one) => one !== undefined)
}

const newLayer = (name: string, size: Size): Layer => ({
  id: generateUuid(),
  type: 'shape',
  name,
  x: 0,
  y: 0,
  ...size,
  rotation: 0,
  scaleX: 1,
  scaleY: 1,
  visible: true,
  opacity: 1,
  locked: false,
  zIndex: 0,
})

/** In the deck's own units, within the element's group. */
function boxOf(name: string, transform: XmlElement): Layer {
  const [offset, extent] = [find(transform, 'a:off'), find(transform, 'a:ext')]
  return {
    ...newLayer(name, { width: numberOf(extent, 'cx'), height: numberOf(extent, 'cy') }),
    x: numberOf(offset, 'x'),
    y: numberOf(offset, 'y'),
    rotation: degreesOf(transform, 'rot'),
    ...(isOn(transform.attributes['flipH']) && { flipX: true }),
    ...(isOn(transform.attributes['flipV']) && { flipY: true }),
  }
}

function placed(name: string, transform: XmlElement, matrix: Matrix): Layer {
  const box = boxOf(name, transform)
  const [a, b, c, d] = matrix
  const centre = applyMatrix(matrix, { x: box.x + box.width / 2, y: box.y + box.height / 2 })
  const [width, height] = [box.width * Math.hypot(a, b), box.height * Math.hypot(c, d)]
  // In a mirrored group the first axis points backwards, though nothing is turned.
  const sign = a * d < b * c && a < 0 ? -1 : 1
  const rotation = box.rotation + (Math.atan2(b * sign, a * sign) * 180) / Math.PI
  return { ...box, x: centre.x - width / 2, y: centre.y - height / 2, width, height, rotation }
}

function inGroup(group: XmlElement, place: Place): Place {
  const transform = find(group, 'p:grpSpPr', 'a:xfrm')
  if (!transform) return place
  const [box, offset, extent] = [boxOf('', transform), find(transform, 'a:chOff'), find(transform, 'a:chExt')]
  const ratio = (outer: number, inner: number) => (outer && inner ? outer / inner : 1)
  const [across, down] = [ratio(box.width, numberOf(extent, 'cx')), ratio(box.height, numberOf(extent, 'cy'))]
  const intoBox: Matrix = [across, 0, 0, down, -numberOf(offset, 'x') * across, -numberOf(offset, 'y') * down]
  return { ...place, matrix: combineMatrices(place.matrix, combineMatrices(getLayerMatrix(box), intoBox)) }
}

function geometryOf(properties: Maybe[], { width, height }: Size): Pick<ShapeRecord, 'type' | 'cornerRadius'> {
  const type = shapeKinds[inherited(properties, 'a:prstGeom')?.attributes['prst'] ?? ''] ?? 'rect'
  return { type, cornerRadius: type === 'rounded-rect' ? Math.min(width, height) / 6 : 0 }
}
const withoutLine = { stroke: 'transparent', strokeWidth: 0 }

function lineOf(shape: XmlElement, properties: Maybe[], context: SlideContext) {
  const line = inherited(properties, 'a:ln')
  const paint = plainColorOf(fillElementOf(line) ?? styleReference(shape, 'a:lnRef'), context)
  const strokeWidth = numberOf(line, 'w', 12_700) * context.scale
  return paint && { strokeEnabled: true, stroke: paint.color, strokeOpacity: paint.opacity, strokeWidth }
}

/** A deck's line runs from corner to corner of its box; ours along a flat box that is turned. */
function straightLine({ flipX, flipY, ...box }: Layer, line: NonNullable<ReturnType<typeof lineOf>>): Layer {
  const [width, height] = [Math.hypot(box.width, box.height), line.strokeWidth]
  const slope = ((Math.atan2(box.height, box.width) * 180) / Math.PI) * (flipX === flipY ? 1 : -1)
  const [x, y] = [box.x + (box.width - width) / 2, box.y + (box.height - height) / 2]
  return { ...box, x, y, width, height, rotation: box.rotation + slope, shape: { type: 'line', ...line, fills: [] } }
}

function figureOf(shapes: XmlElement[], box: Layer, { part, context }: Place, hasWords: boolean): Layer[] {
  const properties = shapes.map((shape) => find(shape, 'p:spPr'))
  const [own, ...ofPlaceholders] = properties.map(fillElementOf)
  const fill = own ?? styleReference(shapes[0], 'a:fillRef') ?? ofPlaceholders.find(Boolean)
  const [fills, line] = [fillsOf(fill, box, part, context), lineOf(shapes[0]!, properties, context)]
  if (!fills.length && !line) return []
  const preset = inherited(properties, 'a:prstGeom')?.attributes['prst']
  if (preset === 'line' || preset === 'straightConnector1') return line ? [straightLine(box, line)] : []
  const figure = { ...box, shape: { ...geometryOf(properties, box), ...(line ?? withoutLine), fills } }
  if (preset ? preset in shapeKinds : !inherited(properties, 'a:custGeom')) return [figure]
  const reason = `shape "${box.name}" has a geometry that is not supported (${preset ?? 'custom'})`
  if (!fills.length) return skip(context, reason, 'special shapes are left out')
  const holdsPicture = fills.some(({ type }) => type === 'image')
  const what = holdsPicture ? 'pictures in special shapes' : 'special shapes behind words'
  if (hasWords || holdsPicture) context.warn(`${reason}; drawn as a rectangle`, `${what} are rectangles`)
  else context.standIns.add(figure)
  return [figure]
}

/** A filled shape with words gives two layers: without its fill they might not be readable. */
function mapShape(shape: XmlElement, place: Place): Layer[] {
  const { context } = place
  const [shapes, name] = [withPlaceholders(shape, context), nameOf(shape) || 'Shape']
  const placeholder = placeholderOf(shape)
  const kind = placeholder && placeholderKind(placeholder['type'])
  const styleName = kind === 'title' || kind === 'body' ? kind : 'other'
  const text = textOfShape(
    shapes,
    kind ? find(context.master?.root, 'p:txStyles', `p:${styleName}Style`) : undefined,
    context,
  )
  if (placeholder && !text) return []
  const transform = inherited(shapes, 'p:spPr', 'a:xfrm')
  if (!transform) return skip(context, `shape "${name}" missing <a:xfrm>`)
  const box = placed(name, transform, place.matrix)
  const { flipX: _flipX, flipY: _flipY, ...unmirrored } = box
  const words: Layer[] = text ? [{ ...unmirrored, id: generateUuid(), type: 'text', text }] : []
  return [...figureOf(shapes, box, place, words.length > 0), ...words]
}

function skip(context: SlideContext, reason: string, loss?: string): Layer[] {
  context.warn(`${reason}; skipped`, loss)
  return []
}

/** The fill shows what is left when the deck's margins are cut off. */
function cropped(fill: Fill, crop: Maybe): Fill {
  const side = (before: string, after: string) => {
    const [first, last] = [shareOf(crop, before), shareOf(crop, after)]
    return Math.abs(first - last) < 0.05 ? 1 : first < last ? 0 : 2
  }
  const x = (['left', 'center', 'right'] as const)[side('l', 'r')]
  const y = (['top', 'middle', 'bottom'] as const)[side('t', 'b')]
  return x === 'center' && y === 'middle' ? fill : { ...fill, image: { ...fill.image, align: { x, y } } }
}

function mapPicture(picture: XmlElement, { part, matrix, context }: Place): Layer[] {
  const [name, fill] = [nameOf(picture) || 'Picture', find(picture, 'p:blipFill')]
  const properties = withPlaceholders(picture, context).map((one) => find(one, 'p:spPr'))
  const [transform, id] = [inherited(properties, 'a:xfrm'), pictureIdOf(fill)]
  if (!transform) return skip(context, `picture "${name}" missing <a:xfrm>`)
  if (!id) return skip(context, `picture "${name}" has no r:embed`)
  const src = context.resolvePicture(part, id)
  if (!src) return skip(context, `picture "${name}" references ${id} which was not found in .rels`)
  const played = (tag: string) => find(factsOf(picture), 'p:nvPr', tag)
  if (played('a:videoFile')) context.warn(`"${name}" is a video`, 'videos are still pictures')
  if (played('a:audioFile')) context.warn(`"${name}" is a sound`, 'sounds are left out')
  const box = placed(name, transform, matrix)
  const fills = [cropped(pictureFill(src, fill), find(fill, 'a:srcRect'))]
  return [{ ...box, shape: { ...geometryOf(properties, box), ...withoutLine, fills } }]
}

/** By the last word of the address that says what a frame holds. */
const framedKinds: Record<string, string> = { table: 'table', chart: 'chart', diagram: 'SmartArt graphic' }
function skipFramed(frame: XmlElement, context: SlideContext): Layer[] {
  const address = find(frame, 'a:graphic', 'a:graphicData')?.attributes['uri'] ?? ''
  const kind = framedKinds[address.split('/').at(-1)!] ?? 'embedded object'
  return skip(context, `${kind} "${nameOf(frame) ?? ''}" is not supported`, `${kind}s are left out`)
}

function mapElement(element: XmlElement, place: Place): Layer[] {
  const { tag, children } = element
  // The placeholders of layouts and masters only say "Click to add text".
  if (place.part !== place.context.slide && placeholderOf(element)) return []
  if (isOn(find(factsOf(element), 'p:cNvPr')?.attributes['hidden'])) return []
  if (tag === 'p:sp' || tag === 'p:cxnSp') return mapShape(element, place)
  if (tag === 'p:pic') return mapPicture(element, place)
  if (tag === 'p:graphicFrame') return skipFramed(element, place.context)
  if (!['p:spTree', 'p:grpSp', 'mc:AlternateContent', 'mc:Fallback'].includes(tag)) return []
  const inside = tag === 'p:grpSp' ? inGroup(element, place) : place
  return children.flatMap((child) => mapElement(child, inside))
}

/** A layer, so that every screen shows it: dark words are lost on the black behind a slide. */
function backgroundOf(canvasSize: Size, context: SlideContext): Layer[] {
  const part = [context.slide, context.layout, context.master].find((one) => find(one?.root, 'p:cSld', 'p:bg'))
  const background = find(part?.root, 'p:cSld', 'p:bg')
  const fill =
    fillElementOf(find(background, 'p:bgPr')) ?? find(background, 'p:bgRef') ?? (context.theme && themeBackground)
  const fills = fillsOf(fill, canvasSize, part ?? context.slide, context)
  const color = fills[0]?.color
  const layer = createBackgroundLayer({ kind: 'color', color, canvasSize })
  if (color) return [layer]
  return fills.length ? [{ ...layer, name: 'Background', shape: { type: 'rect', fills } }] : []
}
const themeBackground: XmlElement = {
  tag: 'a:solidFill',
  attributes: {},
  text: '',
  children: [{ tag: 'a:schemeClr', attributes: { val: 'bg1' }, text: '', children: [] }],
}

/** Bottom first, as the deck stacks them: background, artwork of master and layout, the slide's own. */
export function mapSlideToLayers(canvasSize: Size, context: SlideContext): Layer[] {
  const { slide, layout, master, scale } = context
  if (!treeOf(slide)) {
    context.warn('slide has no <p:spTree>; nothing to import')
    return []
  }
  const showsBeneath = (part: DeckPart | undefined) => !isOff(part?.root.attributes['showMasterSp'])
  const beneath = showsBeneath(slide) ? [showsBeneath(layout) ? master : undefined, layout] : []
  const layers = [...beneath, slide].flatMap((part) => {
    const tree = treeOf(part)
    return tree ? mapElement(tree, { part: part!, matrix: [scale, 0, 0, scale, 0, 0], context }) : []
  })
  const background = backgroundOf(canvasSize, context)
  const shown = withNeededStandIns(layers, background, context)
  return [...background, ...shown.map((layer, zIndex) => ({ ...layer, zIndex }))]
}
