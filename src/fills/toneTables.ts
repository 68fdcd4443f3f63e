import { evaluateSmoothCurve } from '../geometry/smoothCurve.ts'
import { toRgba } from './paletteColors.ts'
import type { SwatchRef } from './swatchRef.ts'

export const toneChannels = ['composite', 'red', 'green', 'blue'] as const
export type ToneChannel = (typeof toneChannels)[number]

/** Both from 0 to 255. */
export interface TonePoint {
  input: number
  output: number
}
export type Curves = Partial<Record<ToneChannel, readonly TonePoint[]>>
export interface MapStop {
  /** 0 to 1. */
  position: number
  color: string
  colorRef?: SwatchRef
}

const levels = Array.from({ length: 256 }, (_, level) => level)

/** What each of the 256 levels becomes; without points, itself. */
export function sampleCurve(points: readonly TonePoint[] = []): number[] {
  const shares = points.map(({ input, output }) => ({ x: input / 255, y: output / 255 }))
  return levels.map((level) => Math.round(evaluateSmoothCurve(shares, level / 255) * 255))
}

const channelsOf = ({ color }: MapStop) =>
  toRgba(color)
    .slice(0, 3)
    .map((share) => Math.round(share * 255))

/** Red, green and blue for each of the 256 levels; without stops, its grey. */
export function buildGradientMapLut(stops: readonly MapStop[], reversed: boolean): number[][] {
  if (!stops.length) return levels.map((level) => [level, level, level])
  const sorted = stops.toSorted((one, other) => one.position - other.position)
  return levels.map((level) => {
    const at = reversed ? 1 - level / 255 : level / 255
    const next = sorted.findIndex(({ position }) => position >= at)
    if (next <= 0) return channelsOf(sorted.at(next)!)
    const [from, to] = [sorted[next - 1]!, sorted[next]!]
    const share = (at - from.position) / (to.position - from.position)
    const end = channelsOf(to)
    return channelsOf(from).map((start, channel) => Math.round(start + share * (end[channel]! - start)))
  })
}
