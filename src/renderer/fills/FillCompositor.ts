import { Sprite, type Container, type Texture } from 'pixi.js'
import { warpTypes } from '../../fills/createFill.ts'
import { isPaintFill, type Fill } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import { toRendererBlendMode } from '../blendModes.ts'
import { mediaKeyOf } from '../engine/mediaContinuity.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import { slideRenderStamp } from '../engine/slideRenders.ts'
import type { BuildContext } from '../engine/types.ts'
import { destroyNode, own } from '../gpu/ownership.ts'
import { createTarget, drawInto } from '../gpu/targets.ts'
import { digest } from '../hash.ts'
import { rendererPorts } from '../ports.ts'
import { resolverStamp } from '../resolvedValues.ts'
import { createRepeaterGenerator } from '../styles/repeater.ts'
import { bakeCoverage, blendWith, clipToCoverage } from './clipRow.ts'
import type { FillBox } from './fillBox.ts'
import { buildFillStack, type FillStackRow } from './fillStack.ts'
import { paintFill } from './paintFill.ts'
import { effectOptions, generatedPaintOptions, type PaintJob } from './paintJob.ts'
import { TexturePool } from './texturePool.ts'

export interface FillStackOptions {
  /** How media without a fit of their own lie in the box; "cover" when absent. */
  missingFit?: PaintJob['missingFit']
  /** Rows that the caller applies elsewhere. */
  liftedIds?: ReadonlySet<string>
  /** What warp rows bend together with the paint, such as a frame's children. */
  warpSource?: Container
}

const hasDrift = ({ effect, warp }: Fill) => Object.keys(effect?.drift ?? warp?.drift ?? {}).length > 0

/** Whether a fill goes on changing by itself once it is painted. */
export const movesByItself = (fill: Fill): boolean =>
  fill.visible &&
  (fill.type === 'video' ||
    !!mediaKeyOf(fill)?.startsWith('live') ||
    (warpTypes.includes(fill.type) && !fill.warp?.still) ||
    fill.noise?.['animated'] === true ||
    hasDrift(fill))

interface Stack {
  root: Container
  /** False when a medium is missing that may yet come. */
  isWhole: boolean
}
type DisplayRow = FillStackRow & { display: Container }

const opacityOf = ({ opacity }: Fill) => Math.min(1, Math.max(0, opacity ?? 1))

function effectRow(job: PaintJob, fill: Fill): FillStackRow {
  const { width, height } = job.box
  if (warpTypes.includes(fill.type))
    return {
      generate: (beneath) => rendererPorts.effects.warp(fill, beneath, generatedPaintOptions(job)) ?? beneath,
    }
  const area = { x: 0, y: 0, width, height }
  if (fill.type === 'repeater') return { generate: createRepeaterGenerator(job.ctx, fill.repeater, area) }
  return { label: fill.type, filters: rendererPorts.effects.filters(fill, { ...effectOptions(job), area }) }
}

/** Every paint above the lowest one shows only where that one paints. */
async function buildStack(job: PaintJob, fills: readonly Fill[], warpSource?: Container): Promise<Stack> {
  const painted = await Promise.all(fills.map((fill) => paintFill(job, fill)))
  const lowest = painted.findIndex((one) => one !== null)
  const base = painted[lowest]
  const isCut = base && !base.covers && painted.filter((one) => one !== null).length > 1
  const coverage: Texture | null = isCut
    ? bakeCoverage(job.ctx, base.node, job.box, fills[lowest]!.type === 'repeat')
    : null
  const rows = fills.flatMap((fill, index): FillStackRow[] => {
    if (!isPaintFill(fill)) return [effectRow(job, fill)]
    const one = painted[index]
    if (!one) return []
    one.settle?.()
    one.node.alpha *= opacityOf(fill)
    const display = coverage && index !== lowest ? clipToCoverage(one.node, coverage) : one.node
    blendWith(display, toRendererBlendMode(fill.blendMode))
    return [{ display } satisfies DisplayRow]
  })
  if (warpSource) {
    const lastWarp = rows.findLastIndex((row) => 'generate' in row)
    if (lastWarp >= 0) rows.splice(lastWarp, 0, { display: warpSource })
  }
  const root = buildFillStack(rows)
  own(root, coverage)
  return { root, isWhole: fills.every((fill, index) => !isPaintFill(fill) || painted[index]) }
}

/** Full screens are large; more than these are never shown at once. */
const COMPOSITES = { maxCount: 30, byteBudget: 256 * 1024 * 1024 }

/** Paints fill stacks. One per renderer: its textures end with the renderer that holds them. */
export class FillCompositor {
  readonly engine: RenderEngine
  private readonly composites = new TexturePool(COMPOSITES.byteBudget, COMPOSITES.maxCount)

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

  /** The stack as one flat picture, painted again only when it changes. What moves by itself is not for this. */
  async compositeFills(
    ctx: BuildContext,
    fills: readonly Fill[],
    { width, height }: FillBox,
    options: FillStackOptions = {},
  ): Promise<Container | null> {
    const shown = shownRows(fills, options)
    if (!shown.length) return null
    const box = { width: Math.max(1, Math.round(width)), height: Math.max(1, Math.round(height)) }
    const key = compositeKey(ctx, shown, box, options)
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
const compositeKey = (ctx: BuildContext, fills: readonly Fill[], box: FillBox, options: FillStackOptions): string =>
  digest(
    JSON.stringify([
      fills,
      box,
      ctx.scale,
      ctx.fullResolution,
      ctx.motionTimeMs,
      ctx.sourceProjectPath,
      options.missingFit,
      resolverStamp(ctx.resolver),
      rendererPorts.values.revision(),
      slideRenderStamp([{ fills: [...fills] } as Layer]),
    ]),
  )
