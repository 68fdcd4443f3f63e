import { Point, Rectangle, type Container } from 'pixi.js'
import type { RenderEngine } from './RenderEngine.ts'

const LARGEST_RADIUS = 24
const OPAQUE = 255

function readPixels(engine: RenderEngine, target: Container, frame?: Rectangle) {
  return engine.app!.renderer.extract.pixels({ target, frame, resolution: 1 })
}

/** How opaque a layer is at a point of the stage, 0 to 255. One that can't be read counts as opaque. */
export function alphaAtPoint(engine: RenderEngine, layerId: string, x: number, y: number, radius = 0): number {
  const node = engine.scene().displayCache.get(layerId)?.node
  if (!node || !engine.app || engine.contextLost) return OPAQUE
  try {
    const point = node.toLocal(new Point(x, y), engine.app.stage)
    const reach = Math.min(LARGEST_RADIUS, Math.max(0, radius))
    const side = Math.max(1, 2 * reach)
    const { pixels } = readPixels(engine, node, new Rectangle(point.x - reach, point.y - reach, side, side))
    if (pixels.length < 4) return OPAQUE
    let most = 0
    for (let index = 3; index < pixels.length; index += 4) most = Math.max(most, pixels[index]!)
    return most
  } catch {
    return OPAQUE
  }
}

const hexByte = (value: number) => value.toString(16).padStart(2, '0')

/** What a point of the stage shows, as "#rrggbb"; null when it can't be read. */
export function colorAtPoint({ app, contextLost }: RenderEngine, x: number, y: number): string | null {
  if (!app || contextLost) return null
  const { background, extract } = app.renderer
  const frame = new Rectangle(Math.floor(x), Math.floor(y), 1, 1)
  const read = extract.pixels({ target: app.stage, frame, resolution: 1, clearColor: background.color })
  const [red, green, blue] = read.pixels
  return blue === undefined ? null : `#${hexByte(red!)}${hexByte(green!)}${hexByte(blue)}`
}

export interface LayerHistograms {
  luminance: number[]
  red: number[]
  green: number[]
  blue: number[]
  /** Pixels counted; 0 when nothing could be read. */
  samples: number
}
const bins = () => Array.from({ length: 256 }, () => 0)
const emptyHistograms = (): LayerHistograms => ({
  luminance: bins(),
  red: bins(),
  green: bins(),
  blue: bins(),
  samples: 0,
})

/** Counts the visible pixels by channel, evenly thinned out to the number of samples wanted. */
export function buildHistograms(
  source: { pixels: ArrayLike<number>; width: number; height: number; premultiplied: boolean },
  { maxSamples }: { maxSamples: number },
): LayerHistograms {
  const result = emptyHistograms()
  const count = source.width * source.height
  const step = Math.max(1, Math.floor(count / maxSamples))
  for (let pixel = 0; pixel < count; pixel += step) {
    const at = pixel * 4
    const alpha = source.pixels[at + 3]!
    if (alpha < 8) continue
    const factor = source.premultiplied ? 255 / alpha : 1
    const [red, green, blue] = [0, 1, 2].map((channel) =>
      Math.min(255, Math.round(source.pixels[at + channel]! * factor)),
    ) as [number, number, number]
    result.red[red]!++
    result.green[green]!++
    result.blue[blue]!++
    result.luminance[Math.round(0.2126 * red + 0.7152 * green + 0.0722 * blue)]!++
    result.samples++
  }
  return result
}

/** Of a layer as it is before its own filters; of an adjustment layer, what it adjusts. */
export function sampleLayerHistograms(engine: RenderEngine, layerId: string, maxSamples = 65_536): LayerHistograms {
  const { displayCache, adjustments } = engine.scene()
  const node = displayCache.get(layerId)?.node ?? adjustments.adjustmentScopeCache.get(layerId)
  if (!node || !engine.app || engine.contextLost) return emptyHistograms()
  // Tones are set against what comes in, not against their own result.
  const toned = [node, ...node.getChildrenByLabel(/^effect-row-(levels|curves)$/, true)]
  const filters = toned.map((one) => [...(one.filters ?? [])])
  try {
    for (const one of toned) one.filters = []
    const read = readPixels(engine, node)
    if (read.pixels.length < 4) return emptyHistograms()
    return buildHistograms({ ...read, premultiplied: engine.rendererKind === 'webgl' }, { maxSamples })
  } catch {
    return emptyHistograms()
  } finally {
    for (const [index, one] of toned.entries()) one.filters = filters[index]!
  }
}

/** What a layer covers on the canvas, its shadows and strokes included. */
export function layerBounds(engine: RenderEngine, layerId: string): Rectangle | null {
  const scene = engine.scene()
  const node = scene.displayCache.get(layerId)?.node
  if (!node || !scene.mainContainer) return null
  const { minX, minY, maxX, maxY } = node.getBounds()
  const [from, to] = [new Point(minX, minY), new Point(maxX, maxY)].map((corner) =>
    scene.mainContainer!.toLocal(corner),
  )
  return new Rectangle(from!.x, from!.y, to!.x - from!.x, to!.y - from!.y)
}
