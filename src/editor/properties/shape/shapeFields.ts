import type { ShapeParameters } from '../../../geometry/shapeKinds.ts'
import type { ShapeRecord } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'

export interface ShapeField {
  label: string
  /** Of the shape record. */
  key: keyof ShapeParameters
  shown: number
  min: number
  max: number
  /** What is stored for a shown number within the range. */
  toStored: (shown: number) => unknown
}
type Key = ShapeField['key']
type Range = readonly [min: number, max: number]
type Field = (shape: ShapeRecord, minSide: number) => ShapeField

const numberAt = (shape: ShapeRecord, key: Key, fallback: number) =>
  typeof shape[key] === 'number' ? shape[key] : fallback

const whole =
  (label: string, key: Key, fallback: number, [min, max]: Range): Field =>
  (shape) => ({ label, key, min, max, shown: numberAt(shape, key, fallback), toStored: Math.round })

export const percent =
  (label: string, key: Key, fallback: number, [min, max]: Range = [0, 100]) =>
  (shape: ShapeRecord): ShapeField => {
    const shown = Math.round(numberAt(shape, key, fallback) * 100)
    return { label, key, min, max, shown, toStored: (value) => value / 100 }
  }

/** `reach` is the share of half the smaller side that the radius may take. */
const radius =
  (fallback: (minSide: number) => number, reach = 1, key: Key = 'cornerRadius'): Field =>
  (shape, minSide) => {
    const max = Math.max(1, Math.round((minSide / 2) * reach))
    const shown = Math.round(Math.min(max, numberAt(shape, key, fallback(minSide))))
    return { label: 'Corner Radius', key, min: 0, max, shown, toStored: (value) => value }
  }

const notch =
  (x: number): Field =>
  (shape) => ({
    ...percent('Notch %', 'arrowCorner', shape.arrowCorner?.y ?? 0.25)(shape),
    toStored: (value) => ({ x: shape.arrowCorner?.x ?? x, y: value / 100 }),
  })

const corners = radius(() => 0)
const turn = whole('Turn °', 'shapeRotation', 0, [0, 360])
const chevronNotch: Field = (shape) =>
  percent('Notch %', 'chevronNotch', numberAt(shape, 'chevronDepth', 0.25), [0, 90])(shape)

const fieldsByKind: Record<string, Field[]> = {
  rect: [corners],
  'rounded-rect': [corners],
  polygon: [whole('Sides', 'numSides', 6, [3, 12]), turn, radius(() => 0, 0.8, 'polygonCornerRadius')],
  star: [
    whole('Points', 'numPoints', 5, [3, 20]),
    percent('Inner %', 'innerRadius', 0.5, [5, 95]),
    percent('Roundness %', 'pointRoundness', 0),
    turn,
  ],
  seal: [
    whole('Points', 'numPoints', 16, [3, 40]),
    percent('Inner %', 'innerRadius', 0.85, [20, 98]),
    percent('Roundness %', 'pointRoundness', 1),
    turn,
  ],
  squircle: [percent('Roundness %', 'roundness', 0.5)],
  arch: [percent('Spring %', 'archSpring', 0.45)],
  chevron: [percent('Point %', 'chevronDepth', 0.25, [0, 90]), chevronNotch, corners],
  banner: [percent('Notch %', 'bannerNotch', 0.15, [0, 45]), corners],
  trapezoid: [percent('Slant %', 'slant', 0.2, [0, 49]), corners],
  parallelogram: [percent('Slant %', 'slant', 0.2, [0, 90]), corners],
  hexagon: [corners],
  octagon: [corners],
  teardrop: [percent('Point %', 'teardropPoint', 0.5), percent('Curve %', 'teardropCurve', 0.4)],
  shield: [
    percent('Point %', 'shieldPoint', 0.55, [5, 95]),
    percent('Curve %', 'shieldCurve', 0.5),
    percent('Indent %', 'shieldIndent', 0),
  ],
  blob: [
    whole('Seed', 'blobSeed', 1, [1, 9999]),
    whole('Lobes', 'blobPoints', 6, [3, 16]),
    percent('Wobble %', 'blobAmplitude', 0.3),
  ],
  'rounded-triangle': [radius((minSide) => minSide * 0.15, 0.8)],
  'rounded-hexagon': [radius((minSide) => minSide * 0.12, 0.8)],
  'speech-bubble': [
    percent('Tail X %', 'tailPosition', 0.25),
    percent('Tail %', 'tailSize', 0.2, [2, 60]),
    radius(() => 20),
  ],
  tag: [percent('Point %', 'tagPoint', 0.22, [2, 80]), radius(() => 14)],
  arrow: [notch(0.7)],
  'double-arrow': [notch(0.3)],
}

export const shapeFieldsOf = (shape: ShapeRecord, { width, height }: Size): ShapeField[] =>
  Object.hasOwn(fieldsByKind, shape.type)
    ? fieldsByKind[shape.type]!.map((field) => field(shape, Math.min(width, height)))
    : []

export const withShapeField = (shape: ShapeRecord, { key, min, max, toStored }: ShapeField, entered: number) =>
  ({ ...shape, [key]: toStored(Math.min(max, Math.max(min, entered))) }) as ShapeRecord

/** What the next shape of this kind starts with; null where the record sets none of its kind's fields. */
export function shapeParamsOf(shape: ShapeRecord, size: Size): Partial<ShapeRecord> | null {
  const set = shapeFieldsOf(shape, size).filter(({ key }) => shape[key] !== undefined)
  return set.length ? Object.fromEntries(set.map(({ key }) => [key, shape[key]])) : null
}

export const withoutFields = (shape: ShapeRecord, isGone: (key: string) => boolean): ShapeRecord =>
  Object.fromEntries(Object.entries(shape).filter(([key]) => !isGone(key))) as ShapeRecord
