import { offsetPathData } from '../geometry/offsetPath.ts'
import { trimPathData } from '../geometry/pathTools.ts'
import { activeTrim, shapeOutline, wholeOutline } from '../geometry/shapePaths.ts'
import { generateUuid } from '../model/ids.ts'
import { nextZIndex } from './factories.ts'
import type { Layer, ShapeRecord, VectorRecord } from './layer.ts'

export interface ShapeGeometry {
  fillPath: string
  /** Where the stroke follows another line than the fill's edge. */
  strokePath: string | null
  isStrokeOnly: boolean
}

const isStroked = ({ strokes, strokeEnabled, stroke }: ShapeRecord) =>
  strokes?.length ? strokes.some((one) => one.enabled && one.width > 0) : !!strokeEnabled && !!stroke

/** A trimmed shape is stroked along its edge only, not along the cuts through its middle. */
function trimmedStroke(shape: ShapeRecord, width: number, height: number): string | null {
  const trim = activeTrim(shape)
  if (!trim || !isStroked(shape)) return null
  const first = shape.strokes?.find((stroke) => stroke.enabled)
  const away = (first?.offset ?? 0) + (first?.width ?? shape.strokeWidth ?? 0) / 2
  const edge = offsetPathData(wholeOutline(shape.type, width, height, shape), away, first?.join)
  return trimPathData(edge, trim.start, trim.end, width / 2, height / 2, { offset: trim.offset, open: true })
}

function buildShapeGeometry(shape: ShapeRecord, width: number, height: number): ShapeGeometry | null {
  if (!(width > 0) || !(height > 0)) return null
  const fillPath = shapeOutline(shape, width, height)
  if (!fillPath) return null
  return { fillPath, strokePath: trimmedStroke(shape, width, height), isStrokeOnly: shape.type === 'line' }
}

export type ShapePathRefusal = 'not-a-shape' | 'locked' | 'no-geometry'
export const shapePathMessage = (reason: ShapePathRefusal, name: string): string =>
  ({
    'not-a-shape': `"${name}" is not a shape. Only shapes can be converted to paths.`,
    locked: `"${name}" is locked. Unlock it to convert it to a path.`,
    'no-geometry': `"${name}" has no outline to convert.`,
  })[reason]

export function shapePathRefusal(layer: Layer): ShapePathRefusal | null {
  if (layer.type !== 'shape' || !layer.shape) return 'not-a-shape'
  return layer.locked ? 'locked' : null
}

const present = <T extends object, K extends keyof T>(record: T, names: readonly K[]): Partial<Pick<T, K>> =>
  Object.fromEntries(names.filter((name) => record[name] !== undefined).map((name) => [name, record[name]])) as Partial<
    Pick<T, K>
  >
const fillNames = ['fills', 'fillType', 'fill', 'fillOpacity', 'gradient', 'imageFill'] as const
const strokeNames = ['strokes', 'strokeStacking', 'strokeEnabled', 'stroke', 'strokeWidth'] as const
const noFill = { fillType: 'none', fills: [] }

export interface ShapeConversion {
  resultId: string
  added: Layer[]
  /** The shape's own new record. */
  converted: Layer
}

const without = (layer: Layer, names: readonly (keyof Layer)[]): Layer => {
  const copy = { ...layer }
  for (const name of names) delete copy[name]
  return copy
}

/** What a group doesn't do for its members: they fade, blend, bend and are masked each in its own box. */
export const memberLook = ['opacity', 'blendMode', 'masks', 'edgeFeather', 'distort'] as const
export const hasMemberLook = ({ opacity, blendMode = 'normal', masks, edgeFeather, distort }: Layer): boolean =>
  opacity !== 1 || blendMode !== 'normal' || !!masks?.length || !!edgeFeather || !!distort
export const withoutMemberLook = (layer: Layer): Layer => ({ ...without(layer, memberLook), opacity: 1 })

/** A shape as a path; one whose stroke has a line of its own becomes a group of two. */
export function convertShapeToPath(layer: Layer, existing: readonly Layer[]): ShapeConversion | null {
  const shape = layer.shape!
  const geometry = buildShapeGeometry(shape, layer.width, layer.height)
  if (!geometry) return null
  const { fillPath, strokePath, isStrokeOnly } = geometry
  const common = { originalBounds: { width: layer.width, height: layer.height }, fillRule: 'nonzero' as const }
  const fillFields = present(shape, fillNames)
  const fills = isStrokeOnly || !Object.keys(fillFields).length ? noFill : fillFields
  const strokes = present(shape, strokeNames)
  const bare = without(layer, ['shape'])
  const vector = { pathData: fillPath, ...common, ...fills } as VectorRecord
  if (!strokePath) {
    const converted: Layer = { ...bare, type: 'vector', vector: { ...vector, ...strokes } }
    return { resultId: layer.id, added: [], converted }
  }
  const id = generateUuid()
  const next = nextZIndex(existing)
  // Hidden with their group: else they would stay so when it is shown.
  const part = { ...without(bare, ['effects', 'fx']), type: 'vector' as const, parentId: id, visible: true }
  const stroke: Layer = {
    ...part,
    id: generateUuid(),
    name: `${layer.name} — stroke`,
    zIndex: next + 1,
    locked: false,
    vector: { pathData: strokePath, ...common, ...noFill, ...strokes },
  }
  return {
    resultId: id,
    added: [{ ...withoutMemberLook(bare), id, type: 'group' }, stroke],
    converted: { ...part, name: `${layer.name} — fill`, zIndex: next, vector },
  }
}
