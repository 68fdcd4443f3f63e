import type { ColorStop, GradientFill } from '../../fills/fill.ts'
import { resolveColorRef, type ResolverContext } from '../../fills/resolveValue.ts'
import { hexToRgb, rgbToHex } from './colorModels.ts'

export interface ChosenStop {
  /** From left to right. */
  stops: ColorStop[]
  index: number
}

function sorted(stops: readonly ColorStop[], chosen: ColorStop): ChosenStop {
  const inOrder = stops.toSorted((one, other) => one.offset - other.offset)
  return { stops: inOrder, index: inOrder.indexOf(chosen) }
}

/** A new colour follows only the swatch that comes with it. */
export function changeStop(stops: readonly ColorStop[], index: number, patch: Partial<ColorStop>): ChosenStop {
  const { colorRef, ...stop } = { ...stops[index]!, ...('color' in patch && { colorRef: undefined }), ...patch }
  const changed = { ...stop, ...(colorRef && { colorRef }) }
  return sorted(stops.with(index, changed), changed)
}

/** In the colour that the gradient has there, so that it looks the same until the stop is changed. */
export function addStop(stops: readonly ColorStop[], offset: number): ChosenStop {
  const inOrder = stops.toSorted((one, other) => one.offset - other.offset)
  const from = inOrder.findLast((stop) => stop.offset <= offset) ??
    inOrder[0] ?? { offset, color: '#ffffff', opacity: 1 }
  const to = inOrder.find((stop) => stop.offset > offset) ?? from
  const share = to === from ? 0 : (offset - from.offset) / (to.offset - from.offset)
  const between = (start: number, end: number) => start + share * (end - start)
  const end = hexToRgb(to.color)
  const color = rgbToHex(hexToRgb(from.color).map((level, channel) => between(level, end[channel]!)))
  const added = { offset, color, opacity: between(from.opacity ?? 1, to.opacity ?? 1) }
  return sorted([...stops, added], added)
}

/** With the colours that their swatches have now. */
export const resolveStops = (stops: readonly ColorStop[], context: ResolverContext): ColorStop[] =>
  stops.map((stop) => ({
    ...stop,
    opacity: stop.opacity ?? 1,
    color: resolveColorRef(stop.colorRef, stop.color ?? '#ffffff', context),
  }))

function cssStops(stops: readonly ColorStop[]): string {
  if (stops.length < 2) return '#444, #222'
  return stops
    .toSorted((one, other) => one.offset - other.offset)
    .map(({ color, offset, opacity }) => `rgb(${hexToRgb(color).join(' ')} / ${opacity ?? 1}) ${offset * 100}%`)
    .join()
}
/** From left to right, whatever the gradient's form. */
export const rampCss = (stops: readonly ColorStop[]): string => `linear-gradient(90deg, ${cssStops(stops)})`
export const gradientCss = ({ type, angle = 0, colorStops }: GradientFill): string =>
  type === 'radial'
    ? `radial-gradient(circle, ${cssStops(colorStops)})`
    : `linear-gradient(${angle + 90}deg, ${cssStops(colorStops)})`
