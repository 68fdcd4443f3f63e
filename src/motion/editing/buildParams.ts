import { paramsToCharacteristics, readMoveParams, writeMoveParams, type BuildParams } from '../buildCharacteristics.ts'
import { staggerStep } from '../buildTracks.ts'
import type { ResolvedTextBuild } from '../resolved.ts'
import { isPlayableTextBuild, resolveTextBuild, textBuildParamsOf, type TextBuildRecord } from '../resolveTextBuild.ts'
import { numberOr } from '../resolveTransition.ts'

export type Side = 'in' | 'out'
export const sidePrefix = (side: Side): string => (side === 'out' ? 'out.' : '')
/** Before the keys of a row that is hidden: no player reads them. */
export const parkingPrefix = 'parked.'
/**
 * The rows of a side by name, with commas between them. Keys alone can't hold an order: a document that several
 * people edit keeps none.
 */
export const rowOrderKey = 'rowOrder'

/** The keys of each row begin so, behind their side's prefix. */
const keyStarts = {
  position: ['c.dx.', 'c.dy.'],
  opacity: ['c.alpha.'],
  scale: ['c.scale.'],
  rotation: ['c.rotation.'],
  lean: ['c.skewX.'],
  blur: ['c.blur.'],
}
export type MotionProperty = keyof typeof keyStarts
export const motionProperties = Object.keys(keyStarts) as MotionProperty[]
const startValues: Record<MotionProperty, BuildParams> = {
  position: { 'c.dy.fromEm': 0.6 },
  opacity: { 'c.alpha.from': 0 },
  scale: { 'c.scale.from': 0.6 },
  rotation: { 'c.rotation.fromDeg': -12 },
  lean: { 'c.skewX.fromDeg': -15 },
  blur: { 'c.blur.fromPx': 12 },
}

const unparked = (key: string) => (key.startsWith(parkingPrefix) ? key.slice(parkingPrefix.length) : key)
const propertyOf = (key: string, side: Side) =>
  motionProperties.find((property) =>
    keyStarts[property].some((start) => unparked(key).startsWith(sidePrefix(side) + start)),
  )
export const keptKeys = (params: BuildParams, isKept: (key: string) => boolean): BuildParams =>
  Object.fromEntries(Object.entries(params).filter(([key]) => isKept(key)))
/** Keys that the patch leaves undefined are taken away; the others keep their places. */
export function withKeys(params: BuildParams, patch: BuildParams, prefix = ''): BuildParams {
  const next = { ...params, ...Object.fromEntries(Object.entries(patch).map(([key, value]) => [prefix + key, value])) }
  return keptKeys(next, (key) => next[key] !== undefined)
}

export function rowsOfSide(params: BuildParams, side: Side): MotionProperty[] {
  const present = new Set(Object.keys(params).flatMap((key) => propertyOf(key, side) ?? []))
  const stored = params[sidePrefix(side) + rowOrderKey]
  const named = (typeof stored === 'string' ? stored.split(',') : []) as MotionProperty[]
  return [...new Set([...named.filter((property) => present.has(property)), ...present])]
}
const withRowOrder = (params: BuildParams, side: Side, rows = rowsOfSide(params, side)) =>
  withKeys(params, { [rowOrderKey]: rows.length > 1 ? rows.join() : undefined }, sidePrefix(side))

export function reorderPropertyKeys(
  params: BuildParams,
  side: Side,
  property: MotionProperty,
  index: number,
): BuildParams {
  const entries = Object.entries(params)
  const first = entries.findIndex(([key]) => propertyOf(key, side))
  if (first < 0) return params
  const rows = rowsOfSide(params, side)
    .filter((row) => row !== property)
    .toSpliced(Math.max(0, index), 0, property)
  const grouped = rows.flatMap((row) => entries.filter(([key]) => propertyOf(key, side) === row))
  const others = entries.filter(([key]) => !propertyOf(key, side))
  return withRowOrder(Object.fromEntries(others.toSpliced(first, 0, ...grouped)), side, rows)
}

export interface RowAddress {
  side: Side
  property: MotionProperty
}
export const isParked = (params: BuildParams, { side, property }: RowAddress): boolean =>
  Object.keys(params).some((key) => key.startsWith(parkingPrefix) && propertyOf(key, side) === property)
const prefixOfRow = (params: BuildParams, row: RowAddress) =>
  (isParked(params, row) ? parkingPrefix : '') + sidePrefix(row.side)

/** With the keys that it would have on the In side. */
export function readRow(params: BuildParams, row: RowAddress): BuildParams {
  const prefix = prefixOfRow(params, row)
  const own = Object.entries(params).filter(
    ([key]) => key.startsWith(prefix) && propertyOf(key, row.side) === row.property,
  )
  return Object.fromEntries(own.map(([key, value]) => [key.slice(prefix.length), value]))
}
export const writeRow = (params: BuildParams, row: RowAddress, patch: BuildParams): BuildParams =>
  withKeys(withRowOrder(params, row.side), patch, prefixOfRow(params, row))

export function addRow(params: BuildParams, { side, property }: RowAddress): BuildParams {
  const granularity = { 'c.granularity': params['c.granularity'] ?? 'block' }
  return withRowOrder(withKeys(params, { ...granularity, ...startValues[property] }, sidePrefix(side)), side)
}
export const removeRow = (params: BuildParams, { side, property }: RowAddress): BuildParams =>
  withRowOrder(
    keptKeys(params, (key) => propertyOf(key, side) !== property),
    side,
  )

export function toggleParked(params: BuildParams, row: RowAddress): BuildParams {
  const prefix = isParked(params, row) ? '' : parkingPrefix
  const renamed = (key: string) => (propertyOf(key, row.side) === row.property ? prefix + unparked(key) : key)
  return Object.fromEntries(Object.entries(params).map(([key, value]) => [renamed(key), value]))
}

export interface Position {
  from: string
  distance: number
  unit: 'px' | 'em'
}
/** By where the pieces come from, the direction in which they then move. */
const directions: Record<string, string> = {
  below: 'up',
  above: 'down',
  right: 'left',
  left: 'right',
  spread: 'from-center',
  gather: 'to-center',
}
export function readPosition(values: BuildParams): Position | null {
  const move = readMoveParams(values, 'dx') ?? readMoveParams(values, 'dy')
  if (!move) return null
  const from = Object.keys(directions).find((name) => directions[name] === move.direction)!
  return { from, distance: move.distanceEm ?? move.distancePx ?? 0, unit: move.distanceEm === undefined ? 'px' : 'em' }
}
/** The sign of the distance tells the direction, so a way of no length keeps the least one. */
const leastDistance = 1e-6
export function positionPatch({ from, distance, unit }: Position): BuildParams {
  const keys = ['c.dx.fromPx', 'c.dx.fromEm', 'c.dx.pattern', 'c.dy.fromPx', 'c.dy.fromEm']
  const patch: BuildParams = Object.fromEntries(keys.map((key) => [key, undefined]))
  const length = Math.max(leastDistance, distance)
  writeMoveParams({ direction: directions[from] ?? 'up', [unit === 'em' ? 'distanceEm' : 'distancePx']: length }, patch)
  return patch
}

const inOnly = /^c\.(granularity$|alpha\.easing$|mask$|gapMode$|motionBlur\.)/

/** The text leaves the way it came. The Out side keeps its timing. */
export function mirrorInToOut(params: BuildParams): BuildParams {
  const copied = keptKeys(params, (key) => key.startsWith('c.') && !inOnly.test(key))
  const [inMs, outMs, capMs] = ['durationMs', 'out.durationMs', 'c.alpha.capMs'].map((key) =>
    numberOr(params[key], undefined),
  )
  if (inMs && inMs > 0 && outMs !== undefined && capMs !== undefined)
    copied['c.alpha.capMs'] = Math.round((capMs * outMs) / inMs)
  const patch = { 'c.granularity': params['c.granularity'] ?? 'block', ...copied, [rowOrderKey]: params[rowOrderKey] }
  return withKeys(
    keptKeys(params, (key) => !unparked(key).startsWith('out.c.')),
    patch,
    'out.',
  )
}

export interface SideTiming {
  durationMs: number
  staggerMs: number
  staggerFitMs?: number | undefined
  capMs?: number | undefined
}
export function timingBaseline(build: ResolvedTextBuild): { in: SideTiming; out?: SideTiming | undefined } {
  const timingOf = ({
    durationMs,
    staggerMs,
    staggerFitMs,
    characteristics,
  }: NonNullable<ResolvedTextBuild['out']>) => ({
    durationMs,
    staggerMs,
    staggerFitMs,
    capMs: characteristics.fade?.capMs,
  })
  return { in: timingOf(build), out: build.out && timingOf(build.out) }
}

/** From the start of the first piece to the end of the last. */
export const sideLengthMs = (timing: SideTiming, count: number): number =>
  timing.durationMs + staggerStep(timing, Math.max(1, count)) * (Math.max(1, count) - 1)

/** Makes one side faster or slower as a whole, until it takes that long. */
export function fitSideTiming(
  params: BuildParams,
  side: Side,
  timing: SideTiming,
  count: number,
  totalMs: number,
): BuildParams {
  const lengthMs = sideLengthMs(timing, count)
  if (lengthMs <= 0 || totalMs <= 0) return params
  const scaled = (ms: number | undefined) =>
    ms === undefined ? ms : Math.max(0, Math.round((ms * totalMs) / lengthMs))
  const fades = timing.capMs !== undefined && `${sidePrefix(side)}c.alpha.from` in params
  const patch = {
    durationMs: Math.max(1, scaled(timing.durationMs)!),
    staggerMs: scaled(timing.staggerMs),
    staggerFitMs: scaled(timing.staggerFitMs),
    ...(fades && { 'c.alpha.capMs': scaled(timing.capMs) }),
  }
  return withKeys(params, patch, sidePrefix(side))
}

/** A build as the editors hold it: with everything in it that plays, so that each row finds its keys. */
export interface EditedBuild {
  type: string
  params: BuildParams
}
export const resolveBuild = (build: TextBuildRecord | null | undefined): ResolvedTextBuild =>
  resolveTextBuild({ presentationDefault: build })

export function toEditedBuild(stored: TextBuildRecord | null | undefined): EditedBuild | undefined {
  if (!stored?.type) return undefined
  const { type, params = {} } = stored
  const build = resolveBuild(stored)
  if (!isPlayableTextBuild(build)) return { type, params }
  // Without a granularity the record's own characteristics don't play, and a distance beside them overrules theirs.
  const playsOwn = !!paramsToCharacteristics(params) && params['riseEm'] === undefined
  const played = keptKeys(
    textBuildParamsOf(build),
    (key) => !key.startsWith('out.c.') && !(playsOwn && key.startsWith('c.')),
  )
  const own = keptKeys(params, (key) => key !== 'riseEm' && (playsOwn || !key.startsWith('c.')))
  return { type, params: { ...played, ...own, durationMs: build.durationMs } }
}

export function toStoredBuild({ type, params }: EditedBuild): { type: string; params?: BuildParams } {
  if (type === 'none' || !Object.keys(params).length) return { type }
  return { type, params: withRowOrder(withRowOrder(params, 'in'), 'out') }
}
