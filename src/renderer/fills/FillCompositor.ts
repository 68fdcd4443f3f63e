import { Sprite, type Container, type Filter, type Texture } from 'pixi.js'
import { fillOpacity, isPaintFill, type Fill } from '../../fills/fill.ts'
import { fillsUseLiveValues, followedValues } from '../../fills/resolveValue.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { toRendererBlendMode } from '../blendModes.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import { slideRenderStamp } from '../engine/slideRenders.ts'
import type { BuildContext } from '../engine/types.ts'
import { destroyNode, own } from '../gpu/ownership.ts'
import { createTarget, drawInto } from '../gpu/targets.ts'
import { digest } from '../hash.ts'
import { rendererPorts } from '../ports.ts'
import { bakeCoverage, blendWith, clipToCoverage } from './clipRow.ts'
import { effectRow } from './effectRow.ts'
import type { FillBox } from './fillBox.ts'
import { buildFillStack, type FillStackRow } from './fillStack.ts'
import { isWarp, movesByItself } from './ownMotion.ts'
import { paintFill } from './paintFill.ts'
import type { PaintJob } from './paintJob.ts'
import { TexturePool } from './texturePool.ts'
import { stackStillTime } from '../../fills/motionFills.ts'

export interface FillStackOptions {
  /** How media without a fit of their own lie in the box; "cover" when absent. */
  missingFit?: PaintJob['missingFit']
  /** Rows that the caller applies elsewhere. */
  liftedIds?: ReadonlySet<string>
  /** What warp rows bend together with the paint, such as a frame's children. */
  warpSource?: Container
}

interface Stack {
  root: Container
  /** False when a medium is missing that may yet come. */
  isWhole: boolean
}

/** Every paint above the lowest one shows only where that one paints. */
async function buildStack(given: PaintJob, fills: readonly Fill[], warpSource?: Container): Promise<Stack> {
  const job = { ...given, stillT: stackStillTime(fills) }
  const painted = await Promise.all(fills.map((fill) => paintFill(job, fill)))
  const lowest = painted.findIndex((one) => one !== null)
  const base = painted[lowest]
  const isCut = base && !base.covers && painted.filter((one) => one !== null).length > 1
  const coverage: Texture | null = isCut
    ? bakeCoverage(job.ctx, base.node, job.box, fills[lowest]!.type === 'repeat')
    : null
  const clips: Filter[] = []
  const rows: FillStackRow[] = []
  const lastWarp = warpSource ? fills.findLastIndex(isWarp) : -1
  for (const [index, fill] of fills.entries()) {
    if (index === lastWarp) rows.push({ display: warpSource! })
    const one = painted[index]
    const isBeneathMoving = index === lastWarp || movesByItself(fills.slice(0, index), job.stillT)
    if (!isPaintFill(fill)) rows.push(await effectRow(job, fill, isBeneathMoving))
    if (!one) continue
    one.settle?.()
    one.node.alpha *= fillOpacity(fill)
    let display = one.node
    const isBase = index === lowest
    if (coverage && !isBase) {
      const { row, filter } = clipToCoverage(display, coverage)
      clips.push(filter)
      display = row
    }
    blendWith(display, toRendererBlendMode(fill.blendMode))
    rows.push({ display })
  }
  const root = buildFillStack(rows)
  own(root, ...clips, coverage)
  return { root, isWhole: fills.every((fill, index) => !isPaintFill(fill) || painted[index]) }
}

/** Full screens are large; more than these are never shown at once. */
const COMPOSITE_CACHE_MAX = 30
const COMPOSITE_CACHE_BYTES = 256 * 1024 * 1024

/** Paints fill stacks. One per renderer: its textures end with the renderer that holds them. */
export class FillCompositor {
  readonly engine: RenderEngine
  private readonly composites = new TexturePool(COMPOSITE_CACHE_BYTES, COMPOSITE_CACHE_MAX)

  constructor(engine: RenderEngine) {
    this.engine = engine
  }

  /** The stack as it is, with all that moves in it. Null when no row shows. */
  async compositeFillsLive(
    ctx: BuildContext,
    fills: readonly Fill[],
    box: FillBox,
    options: FillStackOptions = {},
  ): Promise<Container | null> {
    const shown = shownRows(fills, options)
    if (!shown.length) return null
    return (await buildStack(jobFor(ctx, box, options), shown, options.warpSource)).root
  }

  /**
   * The stack for a plain box. One whose effects stand still is kept as a flat picture, painted again only when it
   * changes: they would cost time with every frame.
   */
  async compositeFills(
    ctx: BuildContext,
    fills: readonly Fill[],
    { width, height }: Size,
    options: FillStackOptions = {},
  ): Promise<Container | null> {
    const shown = shownRows(fills, options)
    const isFlat = !shown.every(isPaintFill) && !movesByItself(shown) && !(options.warpSource && shown.some(isWarp))
    if (!isFlat) return this.compositeFillsLive(ctx, fills, { width, height }, options)
    const box = { width: Math.max(1, Math.round(width)), height: Math.max(1, Math.round(height)) }
    const key = getCompositeCacheKey(ctx, shown, box, options)
    let isWhole = true
    const bake = async () => {
      const stack = await buildStack(jobFor(ctx, box, options), shown)
      isWhole = stack.isWhole
      const target = createTarget({ label: 'rt-fill-composite', ...box, resolution: ctx.scale, antialias: true })
      drawInto(this.engine.app!.renderer, stack.root, target)
      destroyNode(stack.root)
      return target
    }
    const node = await this.composites.use(key, bake, (texture) => new Sprite({ texture, label: 'fill-composite' }))
    // Else the medium that is missing now would be missing for good.
    if (!isWhole) this.composites.forget(key)
    return node
  }

  dispose(): void {
    this.composites.clear()
  }
}

const shownRows = (fills: readonly Fill[], { liftedIds }: FillStackOptions) =>
  fills.filter((fill) => fill.visible && !liftedIds?.has(fill.id))

const jobFor = (ctx: BuildContext, box: FillBox, { missingFit = 'cover' }: FillStackOptions): PaintJob => ({
  ctx,
  box,
  missingFit,
})

/** Everything that the picture depends on: the fills whole, since each of their fields shows. */
const getCompositeCacheKey = (
  ctx: BuildContext,
  fills: readonly Fill[],
  box: FillBox,
  options: FillStackOptions,
): string =>
  digest(
    JSON.stringify([
      fills,
      box,
      ctx.scale,
      ctx.fullResolution,
      ctx.detachedMotionTimeMs,
      ctx.sourceProjectPath,
      options.missingFit,
      followedValues(fills, ctx.resolver),
      fillsUseLiveValues(fills) ? rendererPorts.values.revision() : 0,
      slideRenderStamp([{ fills: [...fills] } as Layer]),
    ]),
  )
