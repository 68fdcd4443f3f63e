import { isEasingName } from './easings.ts'
import type { TextBuildCharacteristics } from './resolved.ts'

/** How builds are stored: one flat record, whose order of keys is the order of the editor's rows. */
export type BuildParams = Record<string, unknown>

export const granularities = ['block', 'line', 'word', 'char'] as const
const unitOrders = ['forward', 'reverse', 'center', 'edges', 'random'] as const
export const pivots = ['center', 'top', 'bottom', 'left', 'right'] as const
const maskKinds = ['line', 'box'] as const
const MAX_SHUTTER_DEG = 720
const MOST_SAMPLES = 16

type Move = NonNullable<TextBuildCharacteristics['move']>
type Axis = 'dx' | 'dy'

const number = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined
const text = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)
const oneOf = (allowed: readonly string[], value: unknown): string | undefined =>
  allowed.includes(value as string) ? (value as string) : undefined
const set = <T extends object>(record: T): T =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T

export function readMoveParams(params: BuildParams, axis: Axis): Move | undefined {
  const [em, px] = [number(params[`c.${axis}.fromEm`]), number(params[`c.${axis}.fromPx`])]
  const value = em ?? px
  if (value === undefined) return undefined
  const isSpread = axis === 'dx' && params['c.dx.pattern'] === 'spread'
  const [negative, positive] = isSpread
    ? ['from-center', 'to-center']
    : axis === 'dy'
      ? ['down', 'up']
      : ['right', 'left']
  const distance = Math.abs(value)
  return { direction: value < 0 ? negative! : positive!, [em === undefined ? 'distancePx' : 'distanceEm']: distance }
}

export function writeMoveParams({ direction, distanceEm, distancePx = 0 }: Move, params: BuildParams): void {
  const axis: Axis = direction === 'up' || direction === 'down' ? 'dy' : 'dx'
  const sign = ['down', 'right', 'from-center'].includes(direction) ? -1 : 1
  if (distanceEm === undefined) params[`c.${axis}.fromPx`] = sign * distancePx
  else params[`c.${axis}.fromEm`] = sign * distanceEm
  if (direction === 'to-center' || direction === 'from-center') params['c.dx.pattern'] = 'spread'
}

function readTurn(params: BuildParams, key: 'rotation' | 'skewX') {
  const fromDeg = number(params[`c.${key}.fromDeg`])
  return fromDeg === undefined ? undefined : set({ fromDeg, pattern: text(params[`c.${key}.pattern`]) })
}
function readFade(params: BuildParams): TextBuildCharacteristics['fade'] {
  const from = number(params['c.alpha.from'])
  const easing = params['c.alpha.easing']
  if (from === undefined) return undefined
  return set({ from, capMs: number(params['c.alpha.capMs']), easing: isEasingName(easing) ? easing : undefined })
}
function readMotionBlur(params: BuildParams): TextBuildCharacteristics['motionBlur'] {
  const shutterDeg = number(params['c.motionBlur.shutterDeg']) ?? 0
  const samples = number(params['c.motionBlur.samples'])
  if (!(shutterDeg > 0)) return undefined
  const count = samples === undefined ? undefined : Math.min(MOST_SAMPLES, Math.max(2, Math.round(samples)))
  return set({ shutterDeg: Math.min(MAX_SHUTTER_DEG, shutterDeg), samples: count })
}
const positive = (value: number | undefined) => (value !== undefined && value > 0 ? value : undefined)
const wrap = <K extends string>(key: K, value: number | undefined) =>
  value === undefined ? undefined : ({ [key]: value } as Record<K, number>)

type Characteristics = Omit<TextBuildCharacteristics, 'granularity'>
/** By the second part of a key. The first key of a characteristic decides where it stands among the others. */
const readers: Record<string, (params: BuildParams) => Characteristics> = {
  order: (params) => ({ order: oneOf(unitOrders, params['c.order']) }),
  seed: (params) => ({ seed: number(params['c.seed']) === undefined ? undefined : Number(params['c.seed']) >>> 0 }),
  pivot: (params) => ({ pivot: oneOf(pivots, params['c.pivot']) }),
  mask: (params) => ({ mask: oneOf(maskKinds, params['c.mask']) }),
  alpha: (params) => ({ fade: readFade(params) }),
  dx: (params) => ({ move: readMoveParams(params, 'dx') }),
  dy: (params) => ({ move: readMoveParams(params, 'dy') }),
  scale: (params) => ({ scale: wrap('from', number(params['c.scale.from'])) }),
  rotation: (params) => ({ rotate: readTurn(params, 'rotation') }),
  skewX: (params) => ({ skew: readTurn(params, 'skewX') }),
  blur: (params) => ({ blur: wrap('fromPx', positive(number(params['c.blur.fromPx']))) }),
  motionBlur: (params) => ({ motionBlur: readMotionBlur(params) }),
}

/** What moves, read from the flat record; nothing unless it says into which pieces the text is split. */
export function paramsToCharacteristics(params: BuildParams | undefined): TextBuildCharacteristics | undefined {
  const granularity = oneOf(granularities, params?.['c.granularity'])
  if (!params || !granularity) return undefined
  const result: TextBuildCharacteristics = { granularity }
  for (const key of Object.keys(params)) {
    const [side, name] = key.split('.')
    if (side !== 'c' || !Object.hasOwn(readers, name!)) continue
    const [characteristic, value] = Object.entries(readers[name!]!(params))[0]!
    if (value !== undefined && !Object.hasOwn(result, characteristic))
      Object.assign(result, { [characteristic]: value })
  }
  return result
}

export function characteristicsToParams(characteristics: TextBuildCharacteristics): BuildParams {
  const { granularity, order, seed, pivot, mask, move, fade, scale, rotate, skew, blur, motionBlur } = characteristics
  const moved: BuildParams = {}
  if (move) writeMoveParams(move, moved)
  return set({
    'c.granularity': granularity,
    'c.order': order,
    'c.seed': seed,
    'c.pivot': pivot,
    'c.mask': mask,
    ...moved,
    'c.alpha.from': fade?.from,
    'c.alpha.capMs': fade?.capMs,
    'c.alpha.easing': fade?.easing,
    'c.scale.from': scale?.from,
    'c.rotation.fromDeg': rotate?.fromDeg,
    'c.rotation.pattern': rotate?.pattern,
    'c.skewX.fromDeg': skew?.fromDeg,
    'c.skewX.pattern': skew?.pattern,
    'c.blur.fromPx': blur?.fromPx,
    'c.motionBlur.shutterDeg': motionBlur?.shutterDeg,
    'c.motionBlur.samples': motionBlur?.samples,
  })
}
