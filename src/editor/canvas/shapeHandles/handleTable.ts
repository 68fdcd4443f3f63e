import { createSeededRandom } from '../../../geometry/pathTools.ts'
import type { ShapeParameters } from '../../../geometry/shapeKinds.ts'
import { polygonRadiusHandle, sealHandles, starHandles } from './pointedShapes.ts'
import {
  clamp,
  fraction,
  horizontalParamHandle,
  polygonCornerHandle,
  verticalParamHandle,
  type ShapeHandle,
} from './shapeHandle.ts'

const squircleDiagonal = (roundness = 0.5) => 2 ** (-1 / (2 * 8 ** clamp(roundness)))

function squircleRoundnessFromDiagonal(diagonal: number): number {
  const exponent = -Math.LN2 / Math.log(clamp(diagonal, [Math.SQRT1_2 + 1e-6, 0.99999]))
  return Math.log(exponent / 2) / Math.log(8)
}

const squircle: ShapeHandle = {
  id: 'squircle-roundness',
  label: 'Roundness',
  pos(w, h, { roundness }) {
    const diagonal = squircleDiagonal(roundness)
    return { x: (w / 2) * (1 + diagonal), y: (h / 2) * (1 - diagonal) }
  },
  apply({ dx, dy, start, w, h }) {
    const along = (dx * w - dy * h) / 2 / ((w * w + h * h) / 4 || 1)
    return { roundness: fraction(squircleRoundnessFromDiagonal(squircleDiagonal(start.roundness) + along)) }
  },
}

const notchOf = ({ chevronDepth = 0.25, chevronNotch = chevronDepth }: ShapeParameters) => chevronNotch

/** Point and notch go together, so that chevrons in a row still fit; Alt parts them. */
const chevron: ShapeHandle[] = [
  {
    id: 'chevron-point',
    label: 'Point',
    pos: (w, _h, { chevronDepth = 0.25 }) => ({ x: w - chevronDepth * w, y: 0 }),
    apply({ dx, start, w, alt }) {
      const chevronDepth = fraction((start.chevronDepth ?? 0.25) - dx / (w || 1), [0, 0.9])
      return { chevronDepth, chevronNotch: alt ? notchOf(start) : chevronDepth }
    },
  },
  {
    id: 'chevron-notch',
    label: 'Notch',
    pos: (w, h, shape) => ({ x: notchOf(shape) * w, y: h / 2 }),
    apply({ dx, start, w, alt }) {
      const chevronNotch = fraction(notchOf(start) + dx / (w || 1), [0, 0.9])
      return { chevronNotch, ...(!alt && { chevronDepth: chevronNotch }) }
    },
  },
]

const seededRandom = (seed: number) => createSeededRandom(seed)()

/** How far the blob's top lobe falls short of its box at full wobble. */
const blobDip = ({ blobSeed = 1 }: ShapeParameters) => 1 - seededRandom(blobSeed)
const blobTopRadius = (shape: ShapeParameters) => 1 - clamp(shape.blobAmplitude ?? 0.3) * blobDip(shape)

const blob: ShapeHandle = {
  id: 'blob-wobble',
  label: 'Wobble',
  pos: (w, h, shape) => ({ x: w / 2, y: (h / 2) * (1 - blobTopRadius(shape)) }),
  apply({ dy, start, h }) {
    const radius = clamp(blobTopRadius(start) - dy / (h / 2 || 1), [0.05, 1])
    return blobDip(start) > 1e-6 ? { blobAmplitude: fraction((1 - radius) / blobDip(start)) } : {}
  },
}

const shieldCurve: ShapeHandle = {
  id: 'shield-curve',
  label: 'Curve',
  pos(w, h, { shieldCurve: curve = 0.5, shieldPoint = 0.55 }) {
    const shoulder = h * (1 - clamp(shieldPoint, [0.05, 0.95]))
    return { x: w * clamp(0.72 + (clamp(curve) - 0.5) * 0.56, [0.5, 1]), y: shoulder + (h - shoulder) * 0.8727 }
  },
  apply: ({ dx, start, w }) => ({ shieldCurve: fraction((start.shieldCurve ?? 0.5) + dx / (0.56 * w || 1)) }),
}

/** Where the shaft meets the head; a double arrow's two heads may not pass each other. */
const arrowNotch = (neck: number, furthest: number): ShapeHandle => ({
  id: 'arrow-notch',
  label: 'Notch',
  pos: (w, h, { arrowCorner: { x, y } = { x: neck, y: 0.25 } }) => ({ x: w * x, y: h * y }),
  apply: ({ dx, dy, start: { arrowCorner: { x, y } = { x: neck, y: 0.25 } }, w, h }) => ({
    arrowCorner: { x: fraction(x + dx / (w || 1), [0.02, furthest]), y: fraction(y + dy / (h || 1), [0, 0.49]) },
  }),
})

const SHAPE_PARAM_HANDLES: Record<string, readonly ShapeHandle[]> = {
  arch: [
    verticalParamHandle({
      id: 'arch-spring',
      label: 'Spring',
      key: 'archSpring',
      fallback: 0.45,
      at: (w, h, v) => [0.15 * w, h * (1 - v)],
      scale: (_w, h) => -h,
    }),
  ],
  banner: [
    horizontalParamHandle({
      id: 'banner-notch',
      label: 'Notch',
      key: 'bannerNotch',
      fallback: 0.15,
      at: (w, h, v) => [w * v, h / 2],
      scale: (w) => w,
      range: [0, 0.45],
    }),
  ],
  teardrop: [
    verticalParamHandle({
      id: 'teardrop-point',
      label: 'Point',
      key: 'teardropPoint',
      fallback: 0.5,
      at: (w, h, v) => [w, h * (0.3 + 0.64 * v)],
      scale: (_w, h) => 0.64 * h,
    }),
    horizontalParamHandle({
      id: 'teardrop-curve',
      label: 'Curve',
      key: 'teardropCurve',
      fallback: 0.4,
      at: (w, h, v) => [w / 2 + w * (0.15 + 0.5 * v), 0.18 * h],
      scale: (w) => 0.5 * w,
    }),
  ],
  shield: [
    verticalParamHandle({
      id: 'shield-point',
      label: 'Point height',
      key: 'shieldPoint',
      fallback: 0.55,
      at: (w, h, v) => [w, h * (1 - v)],
      scale: (_w, h) => -h,
      range: [0.05, 0.95],
    }),
    verticalParamHandle({
      id: 'shield-indent',
      label: 'Indent',
      key: 'shieldIndent',
      fallback: 0,
      at: (w, h, v) => [w / 2, 0.2 * h * v],
      scale: (_w, h) => 0.2 * h,
    }),
    shieldCurve,
  ],
  tag: [
    horizontalParamHandle({
      id: 'tag-point',
      label: 'Point',
      key: 'tagPoint',
      fallback: 0.22,
      at: (w, _h, v) => [w * v, 0],
      scale: (w) => w,
      range: [0.02, 0.8],
    }),
  ],
  'speech-bubble': [
    horizontalParamHandle({
      id: 'bubble-tail-x',
      label: 'Tail position',
      key: 'tailPosition',
      fallback: 0.25,
      at: (w, h, v) => [w * v, h],
      scale: (w) => w,
    }),
    verticalParamHandle({
      id: 'bubble-tail-size',
      label: 'Tail size',
      key: 'tailSize',
      fallback: 0.2,
      at: (w, h, v) => [w / 2, h * (1 - v)],
      scale: (_w, h) => -h,
      range: [0.02, 0.6],
    }),
  ],
  trapezoid: [
    horizontalParamHandle({
      id: 'trapezoid-slant',
      label: 'Slant',
      key: 'slant',
      fallback: 0.2,
      at: (w, _h, v) => [w * v, 0],
      scale: (w) => w,
      range: [0, 0.49],
    }),
  ],
  parallelogram: [
    horizontalParamHandle({
      id: 'parallelogram-slant',
      label: 'Slant',
      key: 'slant',
      fallback: 0.2,
      at: (w, _h, v) => [w * v, 0],
      scale: (w) => w,
      range: [0, 0.9],
    }),
  ],
  squircle: [squircle],
  chevron,
  blob: [blob],
  seal: sealHandles,
  star: starHandles,
  polygon: [polygonRadiusHandle],
  arrow: [arrowNotch(0.7, 0.98)],
  'double-arrow': [arrowNotch(0.3, 0.5)],
  'rounded-triangle': [polygonCornerHandle('rounded-triangle', 2, 0.15)],
  'rounded-hexagon': [polygonCornerHandle('rounded-hexagon', 4, 0.12)],
}

/** The corner of each outline that carries the handle for rounding them all. */
const CORNER_RADIUS_HANDLES = new Map(
  Object.entries({ chevron: 3, banner: 2, hexagon: 0, octagon: 0, trapezoid: 0, parallelogram: 0 }).map(
    ([type, vertex]) => [type, polygonCornerHandle(type, vertex)],
  ),
)

export function handlesForShapeType(type = ''): ShapeHandle[] {
  const corner = CORNER_RADIUS_HANDLES.get(type)
  return [...(Object.hasOwn(SHAPE_PARAM_HANDLES, type) ? SHAPE_PARAM_HANDLES[type]! : []), ...(corner ? [corner] : [])]
}
