import { Container, type ICanvas } from 'pixi.js'
import { layersAtStep } from '../../layers/buildSteps.ts'
import type { Layer } from '../../layers/layer.ts'
import { textBuildRequestFor } from '../../motion/resolveTextBuild.ts'
import { createAdjustmentCache, evictAdjustments } from '../assembly/adjustments.ts'
import { composeTree, decorateGroups } from '../assembly/composeTree.ts'
import { exportClearColor, renderBackgroundImage } from '../assembly/background.ts'
import { createBuildContext, fitSlide } from '../assembly/buildContext.ts'
import { buildInto } from '../assembly/builtLayers.ts'
import { selectDrawnLayers } from '../assembly/drawnLayers.ts'
import { poseTextBuilds } from '../builds/targets.ts'
import { encodeCanvas } from '../gpu/encode.ts'
import { destroyNode } from '../gpu/ownership.ts'
import { withRenderLock } from '../gpu/renderLock.ts'
import { createTarget } from '../gpu/targets.ts'
import { hasGroupStack } from '../layers/groupStack.ts'
import { rendererPorts } from '../ports.ts'
import { lacksEffects, loadEffects } from '../effects/connectEffects.ts'
import type { RenderEngine } from './RenderEngine.ts'
import type { BuildContext, BuiltLayer, DetachedRenderOptions, RenderOptions } from './types.ts'

/** Text and effects painted coarser than this would look ragged even in a thumbnail. */
const COARSEST_SCALE = 0.25

/** The page hears of a lost graphics device later than drawing fails: what was drawn meanwhile is empty. */
const isDeviceLost = ({ app, contextLost }: RenderEngine): boolean =>
  contextLost || !!(app?.renderer as { context?: { isLost?: boolean } } | undefined)?.context?.isLost

/**
 * Draws a layer list into a picture of its own. What the engine shows stays as it is: the layers are built beside it,
 * and the page is held up only while they are drawn.
 */
async function renderDetached(
  engine: RenderEngine,
  layers: readonly Layer[],
  options: DetachedRenderOptions,
): Promise<ICanvas> {
  const { app } = engine
  if (!app || !engine.isInitialized) throw new Error('renderDetachedToBlob: engine not initialized')
  const startedAt = performance.now()
  const idle = await rendererPorts.liveOutput.whenIdle()
  const isWanted = () => engine.app === app && !engine.isDestroying
  const pass = createPass(engine, layers, options)
  try {
    const drawn = isWanted() ? await buildAll(pass) : []
    return await withRenderLock('detachedToBlob', async () => {
      if (!isWanted()) throw new Error('renderDetachedToBlob: engine destroyed while acquiring the render lock')
      const canvas = await drawPass(pass, drawn, options)
      if (isDeviceLost(engine)) throw new Error('renderDetachedToBlob: the graphics device was lost')
      return canvas
    })
  } finally {
    endPass(pass)
    rendererPorts.health.record('detached.render', {
      ms: Math.round(performance.now() - startedAt),
      idleWaitMs: Math.round(idle.waitedMs),
      ...(idle.gaveUp && { forcedPastLiveOutput: true }),
      width: options.width,
      height: options.height,
      layerCount: layers.length,
    })
  }
}

export async function renderDetachedToBlob(
  engine: RenderEngine,
  layers: readonly Layer[],
  options: DetachedRenderOptions,
): Promise<Blob> {
  const { mimeType = 'image/webp', quality = 0.85 } = options
  return encodeCanvas(await renderDetached(engine, layers, options), mimeType, quality)
}

interface DetachedPass {
  ctx: BuildContext
  root: Container
  built: Map<string, BuiltLayer>
  adjustments: ReturnType<typeof createAdjustmentCache>
}

function createPass(engine: RenderEngine, layers: readonly Layer[], options: DetachedRenderOptions): DetachedPass {
  const { slideSize, fit } = fitSlide(options, options.sourceCanvasSize)
  const { motionTimeMs, textBuild, sourceProjectPath, buildStep } = options
  const ctx = createBuildContext(
    engine,
    engine.scene(),
    layers,
    { sourceProjectPath, ...(buildStep !== undefined && { buildStep }) },
    {
      purpose: 'detached',
      slideSize,
      scale: Math.max(fit, COARSEST_SCALE),
      effects: new Map(),
      textBuildRequest: textBuild && textBuildRequestFor(textBuild),
      ...(options.fullResolution && { fullResolution: true }),
      ...(options.resolverCtx && { resolver: options.resolverCtx }),
      ...('resolveScope' in options && { resolveScope: options.resolveScope }),
      ...(Number.isFinite(motionTimeMs) && { detachedMotionTimeMs: motionTimeMs }),
    },
  )
  const root = new Container({ label: 'detached', scale: fit })
  return { ctx, root, built: new Map(), adjustments: createAdjustmentCache() }
}

async function buildAll({ ctx, built }: DetachedPass): Promise<Layer[]> {
  const drawn = selectDrawnLayers(ctx)
  if (lacksEffects(drawn)) await loadEffects()
  await Promise.all(
    drawn.filter((layer) => layer.type !== 'adjustment').map((layer) => buildInto(built, ctx, layer, '')),
  )
  return drawn
}

async function drawPass(pass: DetachedPass, drawn: readonly Layer[], options: DetachedRenderOptions): Promise<ICanvas> {
  const { ctx, root, built, adjustments } = pass
  const { width, height, textBuild } = options
  const { renderer } = ctx.engine.app!
  const background = options.backgroundUrl ? await renderBackgroundImage(options.backgroundUrl, ctx.slideSize) : null
  // One by one: an empty slide has none, and the engine can't add nothing.
  for (const node of [background, ...composeTree(ctx, drawn, built, adjustments)]) if (node) root.addChild(node)
  await decorateGroups(
    ctx,
    drawn.filter((layer) => layer.type === 'group' && hasGroupStack(layer)),
    built,
  )
  if (textBuild)
    for (const { claims } of built.values())
      poseTextBuilds(claims.textBuildTargets, textBuild, ctx.detachedMotionTimeMs ?? 0, {
        renderer,
        resolution: ctx.scale,
        budgetMs: Infinity,
      })
  const target = createTarget({ label: 'rt-detached', width, height, resolution: 1, antialias: true })
  try {
    renderer.render({ container: root, target, clear: true, clearColor: exportClearColor(options) })
    return renderer.extract.canvas(target)
  } finally {
    target.destroy(true)
  }
}

function endPass({ ctx, root, built, adjustments }: DetachedPass): void {
  built.forEach(({ node }) => destroyNode(node))
  destroyNode(root)
  evictAdjustments(adjustments, new Set())
  ctx.effects.forEach((texture) => texture.destroy(true))
}

/** The same as a canvas, at the engine's own resolution, for a screen that has no engine. */
export async function renderToResolution(
  engine: RenderEngine,
  layers: readonly Layer[],
  width: number,
  height: number,
  options: RenderOptions & { scale?: number } = {},
): Promise<HTMLCanvasElement> {
  if (!engine.app || !engine.isInitialized) throw new Error('RenderEngine not initialized')
  const scale = (options.scale ?? 1) * (engine.currentResolution || globalThis.devicePixelRatio || 1)
  const canvas = await renderDetached(engine, layersAtStep(layers, options.buildStep), {
    width: Math.round(width * scale),
    height: Math.round(height * scale),
    sourceCanvasSize: options.sourceCanvasSize ?? { width, height },
    backgroundColor: options.backgroundColor,
    backgroundEnabled: options.backgroundEnabled,
    backgroundUrl: options.backgroundUrl,
    sourceProjectPath: options.sourceProjectPath,
  })
  return canvas as unknown as HTMLCanvasElement
}
