import type { Point } from '../fills/fill.ts'

export type Corner = 'tl' | 'tr' | 'br' | 'bl'
export type Quad = Record<Corner, Point>
/** How far each corner lies from its place in the box, as fractions of the box; a missing corner stays. */
export type Distort = Partial<Quad>
/** Row by row; (u, v) of the unit square lands at ((a0 u + a1 v + a2) / w, (a3 u + a4 v + a5) / w). */
export type Homography = readonly number[]

const corners: Record<Corner, Point> = {
  tl: { x: 0, y: 0 },
  tr: { x: 1, y: 0 },
  br: { x: 1, y: 1 },
  bl: { x: 0, y: 1 },
}
const identity: Homography = [1, 0, 0, 0, 1, 0, 0, 0, 1]

export const isDistorted = (distort: unknown): distort is Distort =>
  typeof distort === 'object' &&
  distort !== null &&
  Object.values(distort as Distort).some((value) => !!value && (!!value.x || !!value.y))

export function distortCornerPoints(distort: Distort | undefined, width: number, height: number): Quad {
  const place = (corner: Corner): Point => ({
    x: (corners[corner].x + (distort?.[corner]?.x ?? 0)) * width,
    y: (corners[corner].y + (distort?.[corner]?.y ?? 0)) * height,
  })
  return { tl: place('tl'), tr: place('tr'), br: place('br'), bl: place('bl') }
}
/** What to store for a corner that was moved to a point. */
export const distortCornerValue = (corner: Corner, point: Point, width: number, height: number): Point => ({
  x: point.x / width - corners[corner].x,
  y: point.y / height - corners[corner].y,
})

export function computeQuadHomography({ tl, tr, br, bl }: Quad): Homography {
  const d1 = { x: tr.x - br.x, y: tr.y - br.y }
  const d2 = { x: bl.x - br.x, y: bl.y - br.y }
  const sum = { x: tl.x - tr.x + br.x - bl.x, y: tl.y - tr.y + br.y - bl.y }
  let [a6, a7] = [0, 0]
  if (Math.abs(sum.x) >= 1e-12 || Math.abs(sum.y) >= 1e-12) {
    const cross = d1.x * d2.y - d2.x * d1.y
    if (Math.abs(cross) < 1e-12) return identity
    a6 = (sum.x * d2.y - d2.x * sum.y) / cross
    a7 = (d1.x * sum.y - sum.x * d1.y) / cross
  }
  const across = [tr.x - tl.x + a6 * tr.x, bl.x - tl.x + a7 * bl.x, tl.x]
  const down = [tr.y - tl.y + a6 * tr.y, bl.y - tl.y + a7 * bl.y, tl.y]
  const result = [...across, ...down, a6, a7, 1]
  return result.every(Number.isFinite) ? result : identity
}

/** Null where the plane has no image: at its horizon and behind it. */
export function projectPoint(matrix: Homography, u: number, v: number): Point | null {
  const [a0, a1, a2, a3, a4, a5, a6, a7] = matrix as number[] & { length: 9 }
  const w = a6! * u + a7! * v + 1
  if (w < 1e-9) return null
  return { x: (a0! * u + a1! * v + a2!) / w, y: (a3! * u + a4! * v + a5!) / w }
}

export interface DistortMesh {
  positions: Float32Array
  uvs: Float32Array
  indices: Uint32Array
}

/** A grid over a window of the unit square; cells that reach past the horizon are left out. */
export function buildDistortMesh(
  matrix: Homography,
  window: { u0: number; v0: number; u1: number; v1: number },
  cellsPerSide = 20,
): DistortMesh {
  const cells = Math.max(1, Math.floor(cellsPerSide))
  const side = cells + 1
  const positions = new Float32Array(side * side * 2)
  const uvs = new Float32Array(side * side * 2)
  const valid: boolean[] = []
  for (let index = 0; index < side * side; index++) {
    const [u, v] = [(index % side) / cells, Math.floor(index / side) / cells]
    const { u0, v0, u1, v1 } = window
    const point = projectPoint(matrix, u0 + (u1 - u0) * u, v0 + (v1 - v0) * v)
    uvs.set([u, v], index * 2)
    positions.set([point?.x ?? 0, point?.y ?? 0], index * 2)
    valid.push(!!point)
  }
  const indices: number[] = []
  for (let row = 0; row < cells; row++)
    for (let column = 0; column < cells; column++) {
      const topLeft = row * side + column
      const [topRight, bottomLeft, bottomRight] = [topLeft + 1, topLeft + side, topLeft + side + 1]
      if (![topLeft, topRight, bottomLeft, bottomRight].every((corner) => valid[corner])) continue
      indices.push(topLeft, bottomLeft, topRight, topRight, bottomLeft, bottomRight)
    }
  return { positions, uvs, indices: new Uint32Array(indices) }
}

/** The way back; null where nothing of the unit square lands. */
export function unprojectPoint(matrix: Homography, x: number, y: number): Point | null {
  const [a, b, c, d, e, f, g, h] = matrix as number[] & { length: 9 }
  const u = (e! - f! * h!) * x + (c! * h! - b!) * y + (b! * f! - c! * e!)
  const v = (f! * g! - d!) * x + (a! - c! * g!) * y + (c! * d! - a! * f!)
  const w = (d! * h! - e! * g!) * x + (b! * g! - a! * h!) * y + (a! * e! - b! * d!)
  return Math.abs(w) < 1e-12 ? null : { x: u / w, y: v / w }
}
