import type { Layer } from '../../layers/layer.ts'
import type { SlideContext } from './slideContext.ts'

/** Of 255; less between words and their ground, and nobody reads them from the last row. */
const leastContrast = 60

function brightnessOf({ text, shape }: Layer): number | null {
  const fill = (text ?? shape)?.fills?.[0]
  const color = fill ? fill.color : shape?.fill
  const [red, green, blue] = [1, 3, 5].map((at) => parseInt(color?.slice(at, at + 2) ?? '', 16))
  const brightness = 0.299 * red! + 0.587 * green! + 0.114 * blue!
  return (fill?.opacity ?? 1) < 0.5 || Number.isNaN(brightness) ? null : brightness
}
const isUnder = (ground: Layer, { x, y, width, height }: Layer) =>
  ground.x <= x + width / 2 &&
  ground.x + ground.width >= x + width / 2 &&
  ground.y <= y + height / 2 &&
  ground.y + ground.height >= y + height / 2

/** The stand-in that keeps these words readable, if there is one. */
function neededFor(words: Layer, beneath: readonly Layer[], standIns: ReadonlySet<Layer>): Layer | undefined {
  const grounds = beneath.filter((one) => one.type === 'shape' && isUnder(one, words) && brightnessOf(one) !== null)
  const isReadableOn = (ground: Layer | undefined) =>
    !ground || Math.abs(brightnessOf(ground)! - (brightnessOf(words) ?? 0)) >= leastContrast
  const drawn = grounds.findLastIndex((one) => !standIns.has(one))
  return isReadableOn(grounds[drawn]) ? undefined : grounds.slice(drawn + 1).findLast(isReadableOn)
}

export function withNeededStandIns(
  layers: readonly Layer[],
  background: readonly Layer[],
  context: SlideContext,
): Layer[] {
  const { standIns } = context
  const needed = new Set(
    layers.flatMap((layer, at) =>
      layer.type === 'text' ? (neededFor(layer, [...background, ...layers.slice(0, at)], standIns) ?? []) : [],
    ),
  )
  for (const one of standIns) {
    const reason = `shape "${one.name}" has a geometry that is not supported`
    if (needed.has(one)) context.warn(`${reason}; drawn as a rectangle`, 'special shapes behind words are rectangles')
    else context.warn(`${reason}; skipped`, 'special shapes are left out')
  }
  return layers.filter((layer) => !standIns.has(layer) || needed.has(layer))
}
