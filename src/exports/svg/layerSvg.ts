import { shapeOutline } from '../../geometry/shapePaths.ts'
import { getLayerMatrix } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import { createLayerTree, type LayerTree } from '../../layers/layerTree.ts'
import type { Size } from '../../layers/mask.ts'
import type { ResolveColor } from '../../renderer/geometry/strokeSpec.ts'
import { storedFills } from '../../renderer/layers/storedFills.ts'
import { vectorFills, vectorPathData, vectorStrokeSpecs } from '../../renderer/layers/vectorSource.ts'
import { buildTextOutlinePaths } from '../../renderer/text/outlines.ts'
import { collectTextFontFaces } from '../../renderer/text/textFaces.ts'
import { resolveGlyphStrokes } from '../../renderer/text/textStrokes.ts'
import { ensureFontReady } from '../../services/fonts/fontReadiness.ts'
import { toDataUrl } from '../../services/projectFolder/storage/dataUrl.ts'
import { canWriteText, isDecorated } from './decorations.ts'
import { buildFillPathsSvg, canWriteFills, solidFillColor, type SvgPaint } from './fills.ts'
import { blendStyle, element, paintAttributes } from './markup.ts'
import { buildShapeStrokeStackSvg, buildStrokeRingsSvg, type StrokeMarkup } from './strokes.ts'

export interface SvgOptions {
  /** Draws layers by themselves, without a background. */
  rasterize: (layers: readonly Layer[], size: Size) => Promise<Blob>
  resolveColor: ResolveColor
  /** Of the words, where texts hold several. */
  languageCode?: string
}
interface Document extends SvgOptions {
  tree: LayerTree
  layers: readonly Layer[]
  size: Size
  definitions: string[]
}

async function picture(layers: readonly Layer[], size: Size, { rasterize }: SvgOptions): Promise<string> {
  const blob = await rasterize(layers, size)
  const href = toDataUrl(new Uint8Array(await blob.arrayBuffer()), blob.type || 'image/png')
  return element('image', { href, x: '0', y: '0', ...size, preserveAspectRatio: 'none' })
}

/** A layer's markup where the layer lies. */
function placed(layer: Layer, markup: string, scale?: readonly [number, number]): string {
  const matrix = `matrix(${getLayerMatrix(layer)
    .map((value) => Math.round(value * 1e6) / 1e6 + 0)
    .join(',')})`
  const transform = scale && (scale[0] !== 1 || scale[1] !== 1) ? `${matrix} scale(${scale.join(',')})` : matrix
  return element('g', { transform, opacity: layer.opacity ?? 1, style: blendStyle(layer.blendMode) }, markup)
}

/** With everything that reaches out of the layer's box, and the layers that its masks follow. */
async function pictureInPlace(layer: Layer, document: Document): Promise<string> {
  const own = new Set([layer, ...document.tree.descendantsOf([layer.id])])
  const shown = document.layers.map((one) => (own.has(one) ? one : { ...one, visible: false }))
  // A hidden parent would hide the layer.
  const layers = shown.map((one) => (one.id === layer.id ? withoutParent(layer) : one))
  return element('g', { style: blendStyle(layer.blendMode) }, await picture(layers, document.size, document))
}
const withoutParent = ({ parentId: _parent, blendMode: _blend, ...layer }: Layer): Layer => layer

/** What SVG has no shapes for. */
async function rasterizeLayerToSvgImage(layer: Layer, document: Document): Promise<string> {
  if (layer.type === 'group' || isDecorated(layer)) return pictureInPlace(layer, document)
  const { scaleX: _x, scaleY: _y, flipX: _flipX, flipY: _flipY, pivotOverride: _pivot, ...rest } = withoutParent(layer)
  const size = { width: Math.max(1, Math.ceil(layer.width)), height: Math.max(1, Math.ceil(layer.height)) }
  const upright: Layer = { ...rest, x: 0, y: 0, rotation: 0, opacity: 1 }
  return placed(layer, await picture([upright, ...document.tree.descendantsOf([layer.id])], size, document))
}

const stack = ({ behind, front }: StrokeMarkup, fills: string) => behind + fills + front

function buildVectorLayerSvg(layer: Layer, document: Document): string | null {
  const { vector, width, height } = layer
  if (!vector?.pathData) return ''
  const fills = vectorFills(layer)
  if (!canWriteFills(fills)) return null
  const { resolveColor, definitions } = document
  const bounds = vector.originalBounds
  const scale = [bounds?.width ? width / bounds.width : 1, bounds?.height ? height / bounds.height : 1] as const
  const paint: SvgPaint = { definitions, resolveColor, box: { width, height }, scale: [...scale] }
  const pathData = vectorPathData(vector)
  const fillRule = vector['isCompound'] ? 'evenodd' : (vector.fillRule ?? 'nonzero')
  const ringPath = { pathData, fillRule, fillColor: solidFillColor(fills, resolveColor) }
  const strokes = buildStrokeRingsSvg(vectorStrokeSpecs(layer, resolveColor), ringPath, paint)
  return placed(layer, stack(strokes, buildFillPathsSvg(fills, pathData, fillRule, paint)), scale)
}

function buildShapeLayerSvg(layer: Layer, { resolveColor, definitions }: Document): string | null {
  const { shape = { type: 'rect' }, width, height } = layer
  const fills = shape.type === 'line' ? [] : storedFills(shape)
  const outline = shapeOutline(shape, width, height)
  if (!outline || !canWriteFills(fills)) return null
  const paint: SvgPaint = { definitions, resolveColor, box: { width, height } }
  const strokes = buildShapeStrokeStackSvg({ ...layer, shape }, paint)
  return strokes && placed(layer, stack(strokes, buildFillPathsSvg(fills, outline, 'nonzero', paint)))
}

async function buildTextLayerSvg(layer: Layer, document: Document): Promise<string | null> {
  if (!canWriteText(layer)) return null
  const { resolveColor, definitions, languageCode } = document
  await Promise.all(collectTextFontFaces(layer).map((face) => ensureFontReady(face.family, face.weight, face.style)))
  const runs = buildTextOutlinePaths(layer, languageCode, resolveColor)?.runs
  if (!runs?.length) return null
  const letters = runs.map(({ pathData: d, color }) => element('path', { d, ...paintAttributes('fill', color) }))
  const paint: SvgPaint = { definitions, resolveColor, box: layer }
  const pathData = runs.map((run) => run.pathData).join(' ')
  const fillColor = runs.length === 1 ? solidFillColor(layer.text!.fills ?? [], resolveColor) : null
  const strokes = resolveGlyphStrokes(layer, resolveColor).map(({ gap = 0, opacity = 1, dash = null, ...stroke }) => ({
    ...stroke,
    gap,
    opacity,
    dash,
    cap: stroke.cap ?? 'round',
    join: stroke.join ?? 'round',
  }))
  const rings = buildStrokeRingsSvg(strokes, { pathData, fillRule: 'nonzero', fillColor }, paint)
  return placed(layer, stack(rings, letters.join('')))
}

async function buildGroupSvg(group: Layer, document: Document): Promise<string> {
  const children: string[] = []
  // One after the other: definitions come in the order of the document.
  for (const child of document.tree.childrenOf(group.id)) children.push(await buildLayerSvg(child, document))
  // On a slide, too, such a group neither fades nor blends: its children do.
  return element('g', {}, ...children)
}

async function buildLayerSvg(layer: Layer, document: Document): Promise<string> {
  if (!layer.visible) return ''
  if (isDecorated(layer)) return pictureInPlace(layer, document)
  if (layer.type === 'group') return buildGroupSvg(layer, document)
  const writers = { vector: buildVectorLayerSvg, shape: buildShapeLayerSvg, text: buildTextLayerSvg }
  const written = await writers[layer.type as keyof typeof writers]?.(layer, document)
  return written ?? rasterizeLayerToSvgImage(layer, document)
}

/** A layer with everything in it. `layers` lie from the picture's corner; those beside it only lend their outlines. */
export async function buildLayerSvgDocument(
  layer: Layer,
  layers: readonly Layer[],
  size: Size,
  options: SvgOptions,
): Promise<string> {
  const document: Document = { ...options, tree: createLayerTree(layers), layers, size, definitions: [] }
  const content = await buildLayerSvg(layer, document)
  const { width, height } = size
  const definitions = document.definitions.length ? element('defs', {}, ...document.definitions) : ''
  const attributes = { xmlns: 'http://www.w3.org/2000/svg', width, height, viewBox: `0 0 ${width} ${height}` }
  return element('svg', attributes, definitions, content)
}
