import type { Color, ColorStop, Layer as PsdLayer, OpacityStop, UnitsValue } from 'ag-psd'
import { colorValueToHex } from '../../hooks/editorStore/legacy/manifestValues.ts'

export interface Box {
  x: number
  y: number
  width: number
  height: number
}
type Edges = Pick<PsdLayer, 'left' | 'top' | 'right' | 'bottom'>
export const boxOfEdges = ({ left = 0, top = 0, right = 0, bottom = 0 }: Edges): Box => ({
  x: left,
  y: top,
  width: right - left,
  height: bottom - top,
})
export const hasArea = ({ width, height }: Box): boolean => width > 0 && height > 0

/** Around all that have an area; null when none has. */
export function boxAround(boxes: readonly Box[]): Box | null {
  const solid = boxes.filter(hasArea)
  if (!solid.length) return null
  return boxOfEdges({
    left: Math.min(...solid.map(({ x }) => x)),
    top: Math.min(...solid.map(({ y }) => y)),
    right: Math.max(...solid.map(({ x, width }) => x + width)),
    bottom: Math.max(...solid.map(({ y, height }) => y + height)),
  })
}

/** The reader gives inks and greys from 0 to 255, as it does red, green and blue. */
function channelsOf(color: Color | undefined): number[] {
  if (!color) return [0, 0, 0]
  if ('r' in color) return [color.r, color.g, color.b]
  if ('fr' in color) return [color.fr, color.fg, color.fb].map((share) => share * 255)
  if ('c' in color) return [color.c, color.m, color.y].map((ink) => (255 - ink) * (1 - color.k / 255))
  if ('h' in color) {
    const at = (turn: number) => (turn + color.h * 6) % 6
    return [5, 3, 1].map((turn) => 255 * color.b * (1 - color.s * Math.max(0, Math.min(at(turn), 4 - at(turn), 1))))
  }
  return 'k' in color ? [color.k, color.k, color.k] : [0, 0, 0]
}
export function psdColorToHex(color: Color | undefined): string {
  const [r, g, b] = channelsOf(color).map((value) => Math.min(255, Math.max(0, value)))
  return colorValueToHex({ r, g, b })
}

export const pixelsOf = (length: UnitsValue | undefined): number | undefined => length?.value
export const percentOf = (share: number | undefined): number | undefined =>
  share === undefined ? undefined : Math.round(share * 100)

export const blendModeOf = (mode: string | undefined): string | undefined =>
  mode === 'pass through' ? 'normal' : mode?.replaceAll(' ', '-')

function opacityAt(stops: readonly OpacityStop[], location: number): number {
  const before = stops.findLast((stop) => stop.location <= location)
  const after = stops.find((stop) => stop.location > location)
  if (!before || !after) return (before ?? after)?.opacity ?? 1
  const way = (location - before.location) / (after.location - before.location)
  return before.opacity + (after.opacity - before.opacity) * way
}
export const rampColors = ({ colorStops, opacityStops }: { colorStops: ColorStop[]; opacityStops: OpacityStop[] }) =>
  colorStops.map(({ color, location }) => ({
    color: psdColorToHex(color),
    location: location * 100,
    opacity: opacityAt(opacityStops, location),
  }))
