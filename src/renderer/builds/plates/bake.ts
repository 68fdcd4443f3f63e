import { CanvasSource, type Container, type Renderer, type RenderTexture, type TextureSource } from 'pixi.js'
import { preparePen } from '../../../services/fonts/canvasFont.ts'
import { paintSilhouette } from '../../text/glyphRaster.ts'
import type { PlacedSheet } from '../../text/glyphSheet.ts'
import { drawRows, findRegion, glyphRects, layOutRow, type BakeRow, type Region, type RowLayout } from './layout.ts'
import { packShelfPages, packShelves, type Spot } from './packing.ts'
import { createDataSource, createPixelTarget, passNames, PlatePasses } from './passes.ts'
import { backendOf, readTexturePixels, waitForGpuIdle } from './readback.ts'
import {
  clampRect,
  emptyRect,
  expandRect,
  hasUncoveredInk,
  isEmptyRect,
  rectHeight,
  rectWidth,
  unionRect,
  type Rect,
} from './rects.ts'
import {
  decodeInkReadback,
  encodeCandidates,
  encodeUnitTable,
  jfaSteps,
  TILE_PX,
  TILE_SLOTS,
  type ReadBack,
} from './tables.ts'

const PADDING = 2
const PAGE_EDGE = 2048
const GLYPH_BUDGET_MS = 3

export interface PlateBakeInput {
  renderer: Renderer
  /** Holds the rows. */
  root: Container
  rows: readonly BakeRow[]
  units: readonly PlacedSheet[]
  /** Device pixels per unit of the text. */
  resolution: number
  /** A corner of a pixel on which the text was painted. */
  glyphOrigin: Spot
  maxTexture: number
  /** Whoever it is for has left. */
  isAbandoned(): boolean
}
export class LayerWentAway extends Error {
  constructor() {
    super('layer went away mid-bake')
  }
}
/** One row of one piece. */
export interface Plate {
  texture: RenderTexture
  /** In the texture, in pixels. */
  frame: Rect
  /** In the region, in pixels. */
  rect: Rect
}
export interface PlateRow {
  /** By piece; null where it has no ink. */
  plates: (Plate | null)[]
  /** What lies too far from every letter. */
  residual: Plate | null
}
export interface UnitPlates {
  region: Region
  rows: PlateRow[]
  bytes: number
  destroy(): void
}
export interface BakeReport {
  passes: number
  peakBytes: number
  backend: 'webgl' | 'webgpu'
  /** From the beginning until the GPU had finished. */
  gpuMs: Promise<number>
}
export type StepAnswer = 'more' | 'yield' | 'wait' | 'done'
export interface SlicedJob {
  phase: string
  waiting: Promise<unknown> | null
  step(): StepAnswer
  cancel(): void
}

const bytesOf = ({ source }: RenderTexture) => source.pixelWidth * source.pixelHeight * 4
const whole = (width: number, height: number): Rect => ({ x0: 0, y0: 0, x1: width, y1: height })
const centre = ({ x0, y0, x1, y1 }: Rect): Spot => ({ x: (x0 + x1) / 2, y: (y0 + y1) / 2 })
const at = ({ x, y }: Spot, rect: Rect): Rect => ({ x0: x, y0: y, x1: x + rectWidth(rect), y1: y + rectHeight(rect) })

/** Which programs a renderer has compiled. */
const compiled = new WeakMap<Renderer, Set<string>>()

interface CutRow extends RowLayout {
  drawn: RenderTexture
  rects: Rect[]
  origins: Spot[]
  atlas: RenderTexture
  table: TextureSource
  residual: Plate | null
}
interface Nearest {
  labels: RenderTexture
  seeds: RenderTexture
}

/** A bake under way, in steps that are short enough to run between two frames. */
export class PlateBakeJob implements SlicedJob {
  phase = 'rows'
  waiting: Promise<unknown> | null = null
  result: UnitPlates | null = null
  report: BakeReport | null = null
  private readonly startedAt = performance.now()
  private readonly passes: PlatePasses
  private readonly targets = new Set<RenderTexture>()
  private readonly sources = new Set<TextureSource>()
  private readonly glyphs: Rect[]
  private readonly layouts: RowLayout[]
  private readonly drawn: RenderTexture[]
  private readonly steps: Generator<'more' | 'yield' | 'wait', UnitPlates>
  private peakBytes = 0
  private ink: ReadBack | null = null

  constructor(
    private readonly input: PlateBakeInput,
    private readonly region: Region,
    /** Pixels of the region for each pixel in which the nearest letter is looked for. */
    private readonly coarseness: number,
    private readonly cells: readonly Rect[],
    private readonly cellSheet: { origins: Spot[]; width: number; height: number },
  ) {
    this.passes = new PlatePasses(input.renderer)
    this.glyphs = glyphRects(region, input.units)
    const all = this.glyphs.reduce(unionRect, emptyRect)
    this.layouts = input.rows.map((row) => layOutRow(region, row, all))
    this.drawn = drawRows(input.renderer, input.root, input.rows, region)
    this.drawn.forEach((texture) => this.keep(texture))
    this.steps = this.bake()
  }

  step(): StepAnswer {
    if (this.result || this.phase === 'done') return 'done'
    try {
      // Else the next slide's text would wait behind those of slides that were passed by.
      if (this.input.isAbandoned()) throw new LayerWentAway()
      const { done, value } = this.steps.next()
      if (!done) return value
      this.finish(value)
      return 'done'
    } catch (error) {
      this.cancel()
      throw error
    }
  }

  /** Frees everything once the GPU no longer draws with it. */
  cancel(): void {
    if (this.phase === 'done') return
    this.phase = 'done'
    this.waiting = null
    const targets = [...this.targets]
    void waitForGpuIdle(this.input.renderer).then(() => {
      targets.forEach((texture) => !texture.destroyed && texture.destroy(true))
      this.endPasses()
    })
  }

  private finish(result: UnitPlates): void {
    const { passes, peakBytes, startedAt } = this
    const { renderer } = this.input
    this.phase = 'done'
    this.result = result
    const gpuMs = waitForGpuIdle(renderer).then(() => {
      this.endPasses()
      return performance.now() - startedAt
    })
    this.report = { passes: passes.count, peakBytes, backend: backendOf(renderer), gpuMs }
  }

  private endPasses(): void {
    this.passes.destroy()
    this.sources.forEach((source) => source.destroy())
    this.sources.clear()
  }

  private keep(texture: RenderTexture): RenderTexture {
    this.targets.add(texture)
    this.peakBytes = Math.max(this.peakBytes, this.liveBytes())
    return texture
  }
  private liveBytes(): number {
    return [...this.targets].reduce((sum, texture) => sum + bytesOf(texture), 0)
  }
  private allocate(label: string, width: number, height: number, resolution = 1): RenderTexture {
    return this.keep(createPixelTarget(label, width, height, resolution))
  }
  private free(texture: RenderTexture): void {
    this.targets.delete(texture)
    texture.destroy(true)
  }
  private upload(table: Parameters<typeof createDataSource>[0]): TextureSource {
    const source = createDataSource(table)
    this.sources.add(source)
    return source
  }

  private *bake(): Generator<'more' | 'yield' | 'wait', UnitPlates> {
    yield* this.compile()
    const nearest = yield* this.findNearest()
    const rows: CutRow[] = []
    for (const [index, layout] of this.layouts.entries())
      rows.push(yield* this.cut(layout, this.drawn[index]!, nearest))
    this.free(nearest.labels)
    this.free(nearest.seeds)
    const plates = yield* this.compact(rows)
    const textures = [...this.targets]
    return {
      region: this.region,
      rows: rows.map(({ residual }, index) => ({ plates: plates[index]!, residual })),
      bytes: this.liveBytes(),
      destroy: () => textures.splice(0).forEach((texture) => texture.destroy(true)),
    }
  }

  /** One program a step: compiling all at once would cost a frame. */
  private *compile(): Generator<'yield', void> {
    this.phase = 'compile'
    const { renderer } = this.input
    const known = compiled.get(renderer) ?? new Set()
    compiled.set(renderer, known)
    const missing = passNames.filter((name) => !known.has(name))
    if (!missing.length) return
    const into = this.allocate('plate-compile', 1, 1)
    for (const name of missing) {
      this.passes.run({ name, into, rects: [whole(1, 1)], uA: [0, 0, 0, 1], uB: [0, 0, TILE_PX, TILE_SLOTS] })
      known.add(name)
      yield 'yield'
    }
    this.free(into)
  }

  private *drawSilhouettes(): Generator<'more', OffscreenCanvas> {
    this.phase = 'glyphs'
    const { width, height, origins } = this.cellSheet
    const canvas = new OffscreenCanvas(width, height)
    const pen = preparePen(canvas.getContext('2d')!)
    const scale = this.region.resolution / this.coarseness
    let since = performance.now()
    for (const [index, unit] of this.input.units.entries()) {
      const [cell, origin] = [this.cells[index]!, origins[index]!]
      if (isEmptyRect(cell)) continue
      pen.save()
      pen.beginPath()
      pen.rect(origin.x, origin.y, rectWidth(cell), rectHeight(cell))
      pen.clip()
      const left = (unit.origin.x - this.region.x) * scale - cell.x0
      pen.translate(origin.x + left, origin.y + (unit.origin.y - this.region.y) * scale - cell.y0)
      paintSilhouette(pen, unit, scale)
      pen.restore()
      if (performance.now() - since < GLYPH_BUDGET_MS) continue
      yield 'more'
      since = performance.now()
    }
    return canvas
  }

  /** For every pixel the letter next to it. */
  private *findNearest(): Generator<'more' | 'yield', Nearest> {
    const resource = yield* this.drawSilhouettes()
    this.phase = 'label'
    const { coarseness, cells, region } = this
    const [width, height] = [region.width, region.height].map((side) => Math.ceil(side / coarseness)) as [
      number,
      number,
    ]
    const t0 = new CanvasSource({ resource, scaleMode: 'nearest' })
    this.sources.add(t0)
    const t1 = this.upload(
      encodeUnitTable(cells.map((rect, index) => ({ rect, atlas: this.cellSheet.origins[index]! }))),
    )
    const labels = this.allocate('plate-labels', width, height)
    // A letter's solid part wins over its neighbour's soft edge.
    for (const coverage of [0.1, 0.5])
      this.passes.run({
        name: 'label',
        into: labels,
        rects: cells,
        inputs: { t0, t1 },
        uA: [cells.length, coverage],
        keeps: coverage > 0.1,
      })
    yield 'yield'
    this.phase = 'jfa'
    const rects = [whole(width, height)]
    let seeds = this.allocate('plate-seeds', width, height)
    let next = this.allocate('plate-seeds', width, height)
    this.passes.run({ name: 'jfaInit', into: seeds, rects, inputs: { t0: labels.source } })
    const reach = Math.max(4, ...this.layouts.map(({ reachPx }) => reachPx))
    for (const step of jfaSteps(Math.ceil(reach / coarseness))) {
      const inputs = { t1: seeds.source }
      this.passes.run({ name: 'jfaStep', into: next, rects, inputs, uA: [step, width, height] })
      ;[seeds, next] = [next, seeds]
      yield 'yield'
    }
    this.free(next)
    return { labels, seeds }
  }

  /** Gives every pixel of a row to the piece of its nearest letter. */
  private *cut(layout: RowLayout, drawn: RenderTexture, nearest: Nearest): Generator<'yield', CutRow> {
    const { row, shift, reachPx, bounds } = layout
    const { width, height, resolution } = this.region
    const { maxTexture } = this.input
    this.phase = row.kind
    const rects = this.glyphs.map((rect) => clampRect(expandRect(rect, reachPx, shift.x, shift.y), width, height))
    const packed = packShelves(rects, PADDING, maxTexture, maxTexture)
    if (!packed) throw new Error('plate atlas over the texture limit')
    const { origins } = packed
    const anchors = this.glyphs.map(centre).map(({ x, y }) => ({ x: x + shift.x, y: y + shift.y }))
    const table = this.upload(
      encodeUnitTable(rects.map((rect, index) => ({ rect, atlas: origins[index]!, anchor: anchors[index]! }))),
    )
    const inputs = {
      t0: drawn.source,
      t1: nearest.seeds.source,
      t2: nearest.labels.source,
      t3: table,
      t4: this.upload(encodeCandidates(rects, width, height)),
    }
    const uA = [rects.length, shift.x, shift.y, this.coarseness] as const
    const atlas = this.allocate('plate-atlas', packed.width, packed.height, resolution)
    const cells = rects.map((rect, index) => at(origins[index]!, rect))
    this.passes.run({ name: 'partition', into: atlas, rects: cells, inputs, uA, uB: [0, 0, TILE_PX, TILE_SLOTS] })
    yield 'yield'
    let residual: Plate | null = null
    if (!isEmptyRect(bounds) && hasUncoveredInk(bounds, rects)) {
      const frame = whole(rectWidth(bounds), rectHeight(bounds))
      const texture = this.allocate('plate-residual', frame.x1, frame.y1, resolution)
      const uB = [bounds.x0, bounds.y0, TILE_PX, TILE_SLOTS] as const
      this.passes.run({ name: 'residual', into: texture, rects: [frame], inputs, uA, uB })
      residual = { texture, frame, rect: bounds }
      yield 'yield'
    }
    this.free(drawn)
    return { ...layout, drawn, rects, origins, atlas, table, residual }
  }

  private *findInk(rows: readonly CutRow[]): Generator<'yield' | 'wait', Rect[][]> {
    this.phase = 'ink'
    const { length } = this.input.units
    const boxes = this.allocate('plate-ink', 2 * length, rows.length)
    for (const [index, { atlas, rects, table: t3 }] of rows.entries()) {
      const tallest = Math.max(1, ...rects.map(rectHeight))
      const lines = this.allocate('plate-ink-rows', length, tallest)
      this.passes.run({
        name: 'inkRows',
        into: lines,
        rects: [whole(length, tallest)],
        inputs: { t0: atlas.source, t3 },
      })
      const line = { x0: 0, y0: index, x1: 2 * length, y1: index + 1 }
      const inputs = { t0: lines.source, t3 }
      this.passes.run({ name: 'inkBox', into: boxes, rects: [line], inputs, keeps: index > 0 })
      this.free(lines)
      yield 'yield'
    }
    this.phase = 'readback'
    let isSettled = false
    this.waiting = readTexturePixels(this.input.renderer, boxes).then(
      (ink) => void ([this.ink, isSettled] = [ink, true]),
      () => void (isSettled = true),
    )
    while (!isSettled) yield 'wait'
    this.waiting = null
    this.free(boxes)
    if (!this.ink) throw new Error('ink readback failed')
    return decodeInkReadback(this.ink, length, rows.length)
  }

  /** Moves what holds ink together, and gives up the rest. */
  private *compact(rows: readonly CutRow[]): Generator<'yield' | 'wait', (Plate | null)[][]> {
    const ink = yield* this.findInk(rows)
    this.phase = 'compact'
    const { length } = this.input.units
    const packed = packShelfPages(ink.flat(), PADDING, Math.min(PAGE_EDGE, this.input.maxTexture))
    if (!packed) throw new Error('plate pages over the texture limit')
    const pages: RenderTexture[] = []
    const plates = rows.map((): (Plate | null)[] => Array.from({ length }, () => null))
    for (const [index, row] of rows.entries()) {
      const placed = packed.placements.slice(index * length, (index + 1) * length)
      for (const [page, size] of packed.pages.entries()) {
        if (!placed.some((spot) => spot?.page === page)) continue
        const isNew = !pages[page]
        const texture = (pages[page] ??= this.allocate('plate-page', size.width, size.height, this.region.resolution))
        const frames = placed.map((spot, unit) => (spot?.page === page ? at(spot, ink[index]![unit]!) : emptyRect))
        this.copy(row, ink[index]!, frames, texture, !isNew)
        for (const [unit, frame] of frames.entries()) {
          if (isEmptyRect(frame)) continue
          const { x0, y0 } = row.rects[unit]!
          plates[index]![unit] = { texture, frame, rect: expandRect(ink[index]![unit]!, 0, x0, y0) }
        }
        yield 'yield'
      }
      this.free(row.atlas)
    }
    return plates
  }

  private copy(row: CutRow, ink: readonly Rect[], frames: readonly Rect[], into: RenderTexture, keeps: boolean): void {
    const moves = ink.map((rect, unit) => {
      const { x, y } = row.origins[unit]!
      return { rect: expandRect(rect, 0, x, y), atlas: { x: frames[unit]!.x0, y: frames[unit]!.y0 } }
    })
    const t3 = this.upload(encodeUnitTable(moves))
    this.passes.run({ name: 'copy', into, rects: frames, inputs: { t0: row.atlas.source, t3 }, keeps })
  }
}

/** Begins to cut a painted text into pieces; null when it is too large for the GPU or has nothing to cut. */
export function startPlateBake(input: PlateBakeInput): PlateBakeJob | null {
  const { rows, units, resolution, glyphOrigin: grid, maxTexture } = input
  if (!rows.length || !units.length) return null
  const region = findRegion(rows, units, grid, resolution)
  if (!region || region.width > maxTexture || region.height > maxTexture) return null
  const coarseness = resolution >= 2 ? 2 : 1
  const scale = resolution / coarseness
  const [width, height] = [Math.ceil(region.width / coarseness), Math.ceil(region.height / coarseness)]
  const cells = units.map(({ origin, boxWidth, boxHeight, padding }) => {
    const [x, y] = [origin.x - region.x - padding, origin.y - region.y - padding]
    const box = {
      x0: Math.floor(x * scale),
      y0: Math.floor(y * scale),
      x1: Math.ceil((x + boxWidth + 2 * padding) * scale),
      y1: Math.ceil((y + boxHeight + 2 * padding) * scale),
    }
    return clampRect(box, width, height)
  })
  const sheet = packShelves(cells, PADDING, maxTexture, maxTexture)
  return sheet && new PlateBakeJob(input, region, coarseness, cells, sheet)
}
