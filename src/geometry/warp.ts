import { restWarpEnvelope } from './warpEnvelope.ts'

export interface TextWarp {
  kind?: string
  /** -100 to 100, as are the distortions. */
  bend?: number
  horizontalDistortion?: number
  verticalDistortion?: number
  /** Sixteen control points, row by row, as fractions of the box; they replace the preset. */
  envelope?: readonly number[]
}
/** Maps a point of the box, in fractions of it, to where the warp takes it. */
export type WarpMap = (u: number, v: number) => [x: number, y: number]

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))

function weights(t: number): number[] {
  const s = 1 - t
  return [s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t]
}
function slopes(t: number): number[] {
  const s = 1 - t
  return [-3 * s * s, 3 * s * s - 6 * s * t, 6 * s * t - 3 * t * t, 3 * t * t]
}

/** Beyond the box the patch goes on straight, as it leaves its edge. */
export function evaluateMeshWarp<Out extends number[]>(
  envelope: readonly number[],
  u: number,
  v: number,
  out: Out,
): Out {
  const [insideU, insideV] = [clamp(u, 0, 1), clamp(v, 0, 1)]
  let [x, y] = [0, 0]
  const add = (rows: readonly number[], columns: readonly number[], share: number) => {
    for (let row = 0; row < 4; row++)
      for (let column = 0; column < 4; column++) {
        const weight = rows[row]! * columns[column]! * share
        if (!weight) continue
        x += weight * envelope[(row * 4 + column) * 2]!
        y += weight * envelope[(row * 4 + column) * 2 + 1]!
      }
  }
  const [rows, columns] = [weights(insideV), weights(insideU)]
  add(rows, columns, 1)
  if (u !== insideU) add(rows, slopes(insideU), u - insideU)
  if (v !== insideV) add(slopes(insideV), columns, v - insideV)
  out[0] = x
  out[1] = y
  return out
}

/** Control offsets of one bow, and of one wave, along an edge. */
const bow = [0, 4 / 3, 4 / 3, 0]
const wave = [0, -1.6, 1.6, 0]
const places = [0, 1 / 3, 2 / 3, 1]
const across = (index: number) => 2 * places[index]! - 1

interface Preset {
  /** How far each control point moves at a bend of 100. */
  move(column: number, row: number): [x: number, y: number]
  /** Measured in heights across and widths down, so that turns stay round in wide boxes. */
  isCrossed?: true
}
const straight = (move: Preset['move']): Preset => ({ move })
/** By kind, in the order in which the inspector lists them. */
const presets: Record<string, Preset> = {
  arc: straight((c, r) => [-across(c) * across(r) * 0.25, 0.25 - bow[c]! * 0.5]),
  'arc-lower': straight((c, r) => [0, bow[c]! * 0.5 * places[r]!]),
  'arc-upper': straight((c, r) => [0, -bow[c]! * 0.5 * (1 - places[r]!)]),
  arch: straight((c) => [0, 0.25 - bow[c]! * 0.5]),
  bulge: straight((c, r) => [0, bow[c]! * 0.4 * across(r)]),
  'shell-lower': straight((c, r) => [across(c) * 0.25 * places[r]!, bow[c]! * 0.5 * places[r]!]),
  'shell-upper': straight((c, r) => [across(c) * 0.25 * (1 - places[r]!), -bow[c]! * 0.5 * (1 - places[r]!)]),
  flag: straight((c) => [0, wave[c]! * 0.35]),
  wave: straight((c, r) => [wave[r]! * 0.08, wave[c]! * 0.35]),
  fish: straight((c, r) => [0, -wave[c]! * 0.3 * across(r)]),
  rise: straight((c) => [0, c < 2 ? 0.35 : -0.35]),
  fisheye: straight((c, r) => (c % 3 && r % 3 ? [across(c) * 0.9, across(r) * 0.9] : [0, 0])),
  inflate: straight((c, r) => [bow[r]! * 0.15 * across(c), bow[c]! * 0.3 * across(r)]),
  squeeze: straight((c, r) => [-bow[r]! * 0.25 * across(c), bow[c]! * 0.15 * across(r)]),
  twist: {
    move: (c, r) => (c % 3 && r % 3 ? [-across(r) * 0.8, across(c) * 0.8] : [0, 0]),
    isCrossed: true,
  },
}
export const warpKinds: readonly string[] = Object.keys(presets)

/** A new list; without a bend, or for an unknown kind, that of the straight box. */
export function presetWarpEnvelope(kind: string | undefined, bend: number, aspect: number): number[] {
  const envelope = Array.from(restWarpEnvelope)
  const preset = presets[kind ?? '']
  const share = clamp(bend, -100, 100) / 100
  if (!preset || !share) return envelope
  for (let point = 0; point < 16; point++) {
    const [x, y] = preset.move(point % 4, point >> 2)
    envelope[point * 2]! += (x * share) / (preset.isCrossed ? aspect : 1)
    envelope[point * 2 + 1]! += y * share * (preset.isCrossed ? aspect : 1)
  }
  return envelope
}

const isEnvelope = (value: unknown): value is number[] =>
  Array.isArray(value) && value.length === 32 && value.every(Number.isFinite)

/** Null when nothing is bent. */
export function resolveTextWarp(warp: TextWarp | null | undefined, aspect: number): WarpMap | null {
  if (!warp) return null
  const { kind, bend = 0, envelope, horizontalDistortion = 0, verticalDistortion = 0 } = warp
  if (isEnvelope(envelope)) return (u, v) => evaluateMeshWarp(envelope, u, v, [0, 0])
  const [sideways, down] = [clamp(horizontalDistortion, -100, 100) / 100, clamp(verticalDistortion, -100, 100) / 100]
  if (!((kind ?? '') in presets) || (!bend && !sideways && !down)) return null
  const mesh = presetWarpEnvelope(kind, bend, aspect)
  return (u, v) => {
    const point = evaluateMeshWarp<[number, number]>(mesh, u, v, [0, 0])
    // One side grows while the other shrinks, as if the text were turned away.
    point[0] = 0.5 + (point[0] - 0.5) * (1 + down * (2 * v - 1))
    point[1] = 0.5 + (point[1] - 0.5) * (1 + sideways * (2 * u - 1))
    return point
  }
}

export interface SourceRect {
  s0: number
  t0: number
  s1: number
  t1: number
}
export interface WarpExtent {
  u0: number
  v0: number
  u1: number
  v1: number
}
const GRID_CELLS = 24
const EXTENTS_KEPT = 256
const extents = new Map<string, WarpExtent>()

/** What the warped part of the box covers, in fractions of it; null when that is nothing. */
export function measureWarpExtent(
  warp: TextWarp | null | undefined,
  aspect: number,
  { s0, t0, s1, t1 }: SourceRect = { s0: 0, t0: 0, s1: 1, t1: 1 },
): WarpExtent | null {
  if (!warp) return null
  const ratio = Number.isFinite(aspect) && aspect > 0 ? aspect : 1
  const numbers = [ratio, s0, t0, s1, t1].map((value) => value.toFixed(4))
  const { kind, bend = 0, horizontalDistortion = 0, verticalDistortion = 0, envelope = [] } = warp
  const key = [kind, bend, horizontalDistortion, verticalDistortion, ...numbers, envelope.join()].join('|')
  const known = extents.get(key)
  if (known) return known
  const map = resolveTextWarp(warp, ratio)
  if (!map) return null
  const found = { u0: Infinity, v0: Infinity, u1: -Infinity, v1: -Infinity }
  for (let row = 0; row <= GRID_CELLS; row++)
    for (let column = 0; column <= GRID_CELLS; column++) {
      const [x, y] = map(s0 + ((s1 - s0) * column) / GRID_CELLS, t0 + ((t1 - t0) * row) / GRID_CELLS)
      found.u0 = Math.min(found.u0, x)
      found.v0 = Math.min(found.v0, y)
      found.u1 = Math.max(found.u1, x)
      found.v1 = Math.max(found.v1, y)
    }
  const isFlat = !(found.u1 - found.u0 > 1e-4) || !(found.v1 - found.v0 > 1e-4)
  if (isFlat || !Object.values(found).every(Number.isFinite)) return null
  if (extents.size >= EXTENTS_KEPT) extents.clear()
  extents.set(key, found)
  return found
}
