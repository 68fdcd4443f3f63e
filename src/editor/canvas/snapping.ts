import type { Rect } from '../../geometry/transform.ts'
import type { Size } from '../../layers/mask.ts'

export interface SnapLine {
  kind: 'v' | 'h'
  position: number
}
export interface SnapTargets {
  guideXs?: readonly number[]
  guideYs?: readonly number[]
  /** 0 or absent: the grid doesn't attract. */
  gridSize?: number
}
/** A coordinate of what moves, and where it could go. */
type Pair = readonly [at: number, to: number]

/** Along one axis: where the box begins and ends. */
interface Extent {
  start: number
  length: number
}
const across = ({ x, width }: Rect): Extent => ({ start: x, length: width })
const down = ({ y, height }: Rect): Extent => ({ start: y, length: height })

function pairGroups(
  { start, length }: Extent,
  targets: { guides: readonly number[]; canvas: number | null; others: readonly Extent[]; grid: number },
): Pair[][] {
  const [end, centre] = [start + length, start + length / 2]
  const own = [start, end, centre]
  const { guides, canvas, others, grid } = targets
  return [
    guides.flatMap((guide) => own.map((at): Pair => [at, guide])),
    canvas === null
      ? []
      : [
          [start, 0],
          [centre, canvas / 2],
          [end, canvas],
        ],
    others.flatMap((other): Pair[] => {
      const otherEnd = other.start + other.length
      return [
        [start, other.start],
        [end, otherEnd],
        [start, otherEnd],
        [end, other.start],
        [centre, other.start + other.length / 2],
      ]
    }),
    grid > 0 ? own.map((at): Pair => [at, Math.round(at / grid) * grid]) : [],
  ]
}

/** Moves that differ by less are one: the box touches all their targets. */
const samePlace = 0.01

/** The nearest target wins; at equal distance the group that comes first. */
function pick(groups: readonly (readonly Pair[])[], threshold: number): { delta: number; targets: number[] } {
  let best: number | null = null
  for (const [at, to] of groups.flat()) {
    const delta = to - at
    if (Math.abs(delta) <= threshold && (best === null || Math.abs(delta) < Math.abs(best) - samePlace)) best = delta
  }
  if (best === null) return { delta: 0, targets: [] }
  const delta = best
  const touched = groups.map((group) => group.filter(([at, to]) => Math.abs(to - at - delta) < samePlace))
  // The grid lies everywhere: its lines would hide what the box was aligned to.
  const [guides, canvas, boxes, grid] = touched as [Pair[], Pair[], Pair[], Pair[]]
  const shown = [...guides, ...canvas, ...boxes]
  return { delta, targets: [...new Set((shown.length ? shown : grid).map(([, to]) => to))] }
}

/** Pulls a moving box onto what lies near. Everything in units of the slide. */
export function snapMovingBounds(
  box: Rect,
  others: readonly Rect[],
  threshold: number,
  canvas: Size | null,
  { guideXs = [], guideYs = [], gridSize = 0 }: SnapTargets = {},
): { adjustedX: number; adjustedY: number; lines: SnapLine[] } {
  const x = pick(
    pairGroups(across(box), {
      guides: guideXs,
      canvas: canvas && canvas.width,
      others: others.map(across),
      grid: gridSize,
    }),
    threshold,
  )
  const y = pick(
    pairGroups(down(box), {
      guides: guideYs,
      canvas: canvas && canvas.height,
      others: others.map(down),
      grid: gridSize,
    }),
    threshold,
  )
  return {
    adjustedX: box.x + x.delta,
    adjustedY: box.y + y.delta,
    lines: [
      ...x.targets.map((position): SnapLine => ({ kind: 'v', position })),
      ...y.targets.map((position): SnapLine => ({ kind: 'h', position })),
    ],
  }
}

/** For a guide that is being placed. */
export function snapGuidePosition(
  axis: 'x' | 'y',
  value: number,
  boxes: readonly Rect[],
  canvas: Size,
  threshold: number,
): { position: number; snapped: boolean; line: number | null } {
  const extentOf = axis === 'x' ? across : down
  const extents = [{ start: 0, length: axis === 'x' ? canvas.width : canvas.height }, ...boxes.map(extentOf)]
  let line: number | null = null
  let nearest = threshold + 1
  for (const to of extents.flatMap(({ start, length }) => [start, start + length / 2, start + length])) {
    const distance = Math.abs(to - value)
    if (distance > threshold || distance >= nearest) continue
    nearest = distance
    line = to
  }
  return { position: line ?? value, snapped: line !== null, line }
}

/** Equal for lists that draw the same. */
export const snapLinesSignature = (lines: readonly SnapLine[]): string =>
  lines.map(({ kind, position }) => `${kind}${(Number.isFinite(position) ? position : 0).toFixed(2)}|`).join('')
