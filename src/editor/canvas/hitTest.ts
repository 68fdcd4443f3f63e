import type { Point } from '../../fills/fill.ts'
import { applyMatrix, boundsOfPoints, getLayerMatrix, invertMatrix } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import type { RenderEngine } from '../../renderer/engine/RenderEngine.ts'
import { layoutTextOnCircle, type TextCircle } from '../../renderer/text/circleText.ts'
import { layoutTextLayer, measureStyleOf } from '../../renderer/text/layoutTextLayer.ts'
import { shownTextLayer } from '../../renderer/text/shownText.ts'
import { isTextLayer, type TextLayer } from '../../renderer/text/textLayout.ts'
import { warpOf, type WarpMap } from '../../renderer/text/textWarp.ts'
import type { TextContext } from '../../text/textValue.ts'
import { isBackgroundLayer } from '../../services/projectFolder/assets/mediaLayers.ts'
import { inHolder, placeLayers, type Placement } from './stage.ts'

export interface HitOptions {
  skipLocked?: boolean
  skipHidden?: boolean
  skipGroups?: boolean
  skipBackground?: boolean
  /** In which texts of several are shown. */
  languages?: Partial<Pick<TextContext, 'activeLanguage' | 'primaryLanguage'>>
  /** Units of the slide beside a line that still count as the line: nobody presses it to the pixel. */
  lineReach?: number
}
type Opacity = Pick<RenderEngine, 'alphaAtPoint'>

const tuning = {
  /** Of 255. */
  leastAlpha: 8,
  /** Slide units around letters that still count as the text. */
  textPadding: 6,
  /** A warp is tested as this many cells in each direction. */
  warpCells: 12,
}

const holds = ({ x, y }: Point, width: number, height: number) => x >= 0 && y >= 0 && x <= width && y <= height

/** A point of the layer's holder, counted from the corner of the layer's box. */
function toBox(layer: Layer, point: Point): Point | null {
  const back = invertMatrix(getLayerMatrix(layer))
  return back && applyMatrix(back, point)
}

export function isSkipped(layer: Layer, { tree }: Placement, options: HitOptions): boolean {
  const { skipLocked = true, skipHidden = true, skipGroups = false } = options
  if (skipGroups && layer.type === 'group') return true
  if (options.skipBackground && isBackgroundLayer(layer)) return true
  const seen = new Set<Layer>()
  for (let one: Layer | null = layer; one && !seen.has(one); one = tree.parentOf(one)) {
    if ((skipLocked && one.locked) || (skipHidden && !one.visible)) return true
    seen.add(one)
  }
  return false
}

/** What a frame cuts off can't be seen, so it can't be meant. */
function isCutOff(layer: Layer, placement: Placement, point: Point): boolean {
  const { tree } = placement
  const seen = new Set<Layer>()
  for (let holder = tree.parentOf(layer); holder && !seen.has(holder); holder = tree.parentOf(holder)) {
    seen.add(holder)
    if (holder.type !== 'frame' || !holder.frame?.clipChildren) continue
    const frame = placement.laidOut(holder)
    const at = inHolder(frame, placement, point)
    const local = at && toBox(frame, at)
    if (!local || !holds(local, frame.width, frame.height)) return true
  }
  return false
}

interface Candidate {
  layer: Layer
  /** From the corner of its box. */
  at: Point
}

function* candidates(layers: readonly Layer[], point: Point, options: HitOptions): Generator<Candidate> {
  const placement = placeLayers(layers)
  for (const layer of placement.topDown) {
    if (isSkipped(layer, placement, options)) continue
    const laid = placement.laidOut(layer)
    const holderPoint = inHolder(laid, placement, point)
    const at = holderPoint && toBox(laid, holderPoint)
    if (at && !isCutOff(layer, placement, point)) yield { layer: laid === layer ? layer : laid, at }
  }
}
const isLine = ({ type, shape }: Layer) => type === 'vector' || type === 'drawing' || shape?.type === 'line'
const isInFrame = ({ layer, at }: Candidate, lineReach = 0) => {
  const reach = isLine(layer) ? lineReach : 0
  return holds({ x: at.x + reach, y: at.y + reach }, layer.width + 2 * reach, layer.height + 2 * reach)
}
const original = (layers: readonly Layer[], { layer }: Candidate) => layers.find(({ id }) => id === layer.id)!

/** Every layer whose turned frame holds the point, the topmost first. */
export const findLayersAt = (layers: readonly Layer[], x: number, y: number, options: HitOptions = {}): Layer[] =>
  Array.from(candidates(layers, { x, y }, options))
    .filter((candidate) => isInFrame(candidate, options.lineReach))
    .map((candidate) => original(layers, candidate))

/** By shape alone, for when there is no picture to ask. */
export function findTopLayerAt(layers: readonly Layer[], x: number, y: number, options: HitOptions = {}): Layer | null {
  for (const candidate of candidates(layers, { x, y }, options)) {
    const { layer, at } = candidate
    const isBent = isTextLayer(layer) && (layer.text['path'] || layer.text['warp'])
    if (isBent ? hitTestTextGeometry(layer, at, options) : isInFrame(candidate, options.lineReach))
      return original(layers, candidate)
  }
  return null
}

/** The topmost layer that can be seen at the point: a press goes through what is clear there. */
export function hitTestLayers(
  layers: readonly Layer[],
  x: number,
  y: number,
  engine: Opacity | null,
  options: HitOptions = {},
): Layer | null {
  if (!engine) return findTopLayerAt(layers, x, y, options)
  // Nothing of it is drawn at the point, so it counts only when nothing else does.
  let near: Candidate | null = null
  for (const candidate of candidates(layers, { x, y }, options)) {
    if (!isInFrame(candidate, options.lineReach)) continue
    const { layer, at } = candidate
    if (layer.action || layer.type === 'input') return original(layers, candidate)
    if (layer.type === 'frame' && !placeLayers(layers).tree.childrenOf(layer.id).length) near ??= candidate
    if (layer.type === 'text') {
      if (hitTestTextGeometry(layer, at, options)) return original(layers, candidate)
      near ??= candidate
      continue
    }
    const reach = isLine(layer) ? (options.lineReach ?? 0) : 0
    if (engine.alphaAtPoint(layer.id, x, y, reach) >= tuning.leastAlpha) return original(layers, candidate)
  }
  return near && original(layers, near)
}

/** `at` counts from the corner of the layer's box. */
function hitTestTextGeometry(layer: Layer, at: Point, { languages }: HitOptions): boolean {
  if (!isTextLayer(layer)) return false
  const shown = shownTextLayer(layer, languages)
  const warp = warpOf(layer.text['warp'], layer.width, layer.height)
  if (warp) return hitTestWarpedText(at, layer, warp)
  if (layer.text['path']) return hitTestTextOnPath(shown, at)
  const { snugBox: box } = layoutTextLayer(shown)
  const pad = tuning.textPadding
  if (!box.width || !box.height) return false
  const inSnug = { x: at.x - (box.x - layer.x) + pad, y: at.y - (box.y - layer.y) + pad }
  return holds(inSnug, box.width + 2 * pad, box.height + 2 * pad)
}

function isInTriangle(p: Point, a: Point, b: Point, c: Point): boolean {
  const side = (from: Point, to: Point) => (to.x - from.x) * (p.y - from.y) - (to.y - from.y) * (p.x - from.x)
  const sides = [side(a, b), side(b, c), side(c, a)]
  return sides.every((value) => value >= 0) || sides.every((value) => value <= 0)
}

function hitTestWarpedText(at: Point, { width, height }: Layer, warp: WarpMap): boolean {
  const count = tuning.warpCells
  const corner = (column: number, row: number): Point => {
    const [u, v] = warp(column / count, row / count)
    return { x: u * width, y: v * height }
  }
  const steps = Array.from({ length: count + 1 }, (_, index) => index)
  const lattice = steps.map((row) => steps.map((column) => corner(column, row)))
  const bounds = boundsOfPoints(lattice.flat())
  if (!holds({ x: at.x - bounds.x, y: at.y - bounds.y }, bounds.width, bounds.height)) return false
  return lattice.slice(1).some((below, row) =>
    below.slice(1).some((corner3, column) => {
      const [corner1, corner2, corner4] = [lattice[row]![column]!, lattice[row]![column + 1]!, below[column]!]
      return isInTriangle(at, corner1, corner2, corner3) || isInTriangle(at, corner1, corner3, corner4)
    }),
  )
}

function hitTestTextOnPath(layer: TextLayer, at: Point): boolean {
  const { text, width, height } = layer
  const font = measureStyleOf(text)
  const centre = { x: width / 2, y: height / 2 }
  const glyphs = layoutTextOnCircle(text.content as string, text['path'] as TextCircle, font, text.align, centre)
  return glyphs.some((glyph) => {
    const [dx, dy] = [at.x - glyph.x, at.y - glyph.y]
    const [cos, sin] = [Math.cos(-glyph.rotation), Math.sin(-glyph.rotation)]
    const [along, up] = [dx * cos - dy * sin, dx * sin + dy * cos]
    const half = Math.max(glyph.width, 0.25 * font.size) / 2 + tuning.textPadding
    return Math.abs(along) <= half && up >= -0.9 * font.size && up <= 0.35 * font.size
  })
}
