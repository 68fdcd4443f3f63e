import { sha256Hex } from '../model/digest.ts'
import type { Layer } from './layer.ts'
import type { LayerTree } from './layerTree.ts'
import type { Size } from './mask.ts'

const unseen = [
  'locked',
  'collapsed',
  'colorLabel',
  'lockedProperties',
  'excludeFromTranslation',
  'role',
  'inferredRole',
  'roleConfidence',
  'componentChildRole',
  'spineOrigin',
  'templateProvenance',
  'gameOverlay',
  'anchor',
  'originalManifestData',
  '_pendingDuplicate',
  '_isPrimaryVariant',
  'credits',
]

/** Fields that change nothing in the picture. */
export const RENDER_HASH_IGNORED_KEYS: ReadonlySet<string> = new Set(unseen)
/** Fields that only place what is already drawn. */
export const PLACE_KEYS = [
  'x',
  'y',
  'rotation',
  'opacity',
  'scaleX',
  'scaleY',
  'skewX',
  'skewY',
  'flipX',
  'flipY',
] as const
/** Fields that change nothing in the picture, and those that place it. */
export const STRUCTURAL_HASH_IGNORED_KEYS: ReadonlySet<string> = new Set([...unseen, ...PLACE_KEYS])

/** Fields that make no component another one. */
export const TEMPLATE_HASH_IGNORED_KEYS: ReadonlySet<string> = new Set([
  'locked',
  'collapsed',
  'colorLabel',
  'lockedProperties',
  '_pendingDuplicate',
  '_isPrimaryVariant',
  'originalManifestData',
  'spineOrigin',
  'templateProvenance',
])

type Fields = Record<string, unknown>
const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function signable(layer: Fields, ignored: ReadonlySet<string>): Fields {
  const signed: Fields = {}
  for (const key of Object.keys(layer).sort()) {
    if (ignored.has(key)) continue
    const value = layer[key]
    signed[key] = (key === 'frame' || key === 'adjustment') && isRecord(value) ? withoutSizes(value, ignored) : value
  }
  return signed
}

function withoutSizes(source: Fields, ignored: ReadonlySet<string>): Fields {
  const record = { ...source }
  delete record.effectiveSizes
  const { childLayers } = record
  if (!Array.isArray(childLayers)) return record
  return { ...record, childLayers: childLayers.map((child) => (isRecord(child) ? signable(child, ignored) : child)) }
}

/** The layer as text, whatever order its fields were written in. */
export const stableLayerSignature = (layer: Layer, ignored: ReadonlySet<string>): string =>
  JSON.stringify(signable(layer as unknown as Fields, ignored))

/** What a layer's masks take from other layers, and whether its place matters to them. */
export function getMaskDependencyKey(layer: Layer, tree: LayerTree): string[] {
  const sourcesOf = ({ masks = [] }: Layer) =>
    masks.flatMap((mask) => {
      const source = mask?.type === 'shape' && mask.shapeSource && tree.byId.get(mask.shapeSource.layerId)
      return source ? ['ms', stableLayerSignature(source, RENDER_HASH_IGNORED_KEYS)] : []
    })
  const place = hasPositionDependentMask(layer, tree) ? ['mo', ...placeKey(layer, tree)] : []
  const parent = tree.parentOf(layer)
  const above =
    parent?.type !== 'group' && parent?.masks?.length ? ['pm', JSON.stringify(parent.masks), ...sourcesOf(parent)] : []
  return [...sourcesOf(layer), ...place, ...above]
}

const moving = ['x', 'y', 'width', 'height', 'rotation', 'scaleX', 'scaleY', 'flipX', 'flipY', 'pivotOverride'] as const
/** Where a layer lies on the slide, through the frames that hold it. */
function placeKey(layer: Layer, tree: LayerTree): string[] {
  const seen = new Set<Layer>()
  for (let one: Layer | null = layer; one && !seen.has(one); one = tree.parentOf(one)) seen.add(one)
  return [...seen]
    .filter((one) => one === layer || one.type === 'frame')
    .map((one) => JSON.stringify(moving.map((name) => one[name] ?? 0)))
}

export function hasPositionDependentMask(layer: Layer, tree: LayerTree): boolean {
  const visible = (layer.masks ?? []).filter((mask) => mask?.visible)
  if (layer.type === 'group' && visible.length) return true
  if (visible.some((mask) => mask.type === 'shape')) return true
  const parent = tree.parentOf(layer)
  return !!parent && parent.type !== 'group' && !!parent.masks?.length
}

/** Stored with what was made from the layers, so it must stay the same between versions. */
export function computeTemplateHash(template: {
  layers: readonly Layer[]
  canvasSize?: Size
  backgroundColor?: string
}): string {
  const { layers, canvasSize, backgroundColor = '' } = template
  const size = canvasSize ? `${Math.round(canvasSize.width)}x${Math.round(canvasSize.height)}` : ''
  const signed = layers.map((layer) => stableLayerSignature(layer, TEMPLATE_HASH_IGNORED_KEYS))
  const parts = [...signed, `canvas:${size}`, `bg:${backgroundColor}`]
  return sha256Hex(new TextEncoder().encode(parts.join('\0'))).slice(0, 16)
}
export const computeComponentTemplateHash = ({ children, width, height }: Size & { children: readonly Layer[] }) =>
  computeTemplateHash({ layers: children, canvasSize: { width, height } })

const sameFields = (a: object, b: object, ignored: readonly string[]): boolean => {
  const other = b as Record<string, unknown>
  return Object.entries(a).every(([key, value]) => ignored.includes(key) || Object.is(value, other[key]))
}

export function layerEqualIgnoringText(a: Layer | undefined, b: Layer | undefined): boolean {
  if (a === b) return true
  if (!a || !b || a.id !== b.id || Object.keys(a).length !== Object.keys(b).length) return false
  if (!sameFields(a, b, ['name', 'text']) || !sameFields(b, a, ['name', 'text'])) return false
  if (a.text === b.text) return true
  const words = ['content', 'structuredText']
  return !!a.text && !!b.text && sameFields(a.text, b.text, words) && sameFields(b.text, a.text, words)
}

export const layersEqualIgnoringText = (a: readonly Layer[], b: readonly Layer[]): boolean =>
  a === b || (a.length === b.length && a.every((layer, index) => layerEqualIgnoringText(layer, b[index])))
