import type { Texture } from 'pixi.js'
import type { Fill, GenerativeRecipe } from '../../fills/fill.ts'
import type { GeneratorManifest } from '../../fills/generators/manifest.ts'
import { getGeneratorManifest } from '../../fills/generators/registry.ts'
import { applyParamDrift } from '../../fills/parameterSchemas.ts'
import { numberOf } from '../effects/settings.ts'
import { placeInBox, type Painted } from '../fills/mediaNode.ts'
import type { PaintJob } from '../fills/paintJob.ts'
import type { PictureOrder } from './GenerativeLivePool.ts'
import type { GeneratorFactory, Look } from './generator.ts'
import {
  lookTimeOf,
  momentOf,
  pixelsFor,
  plainTarget,
  renderScaleOf,
  resolvedColors,
  type LookTime,
} from './lookTime.ts'
import { createParamReader } from './paramReader.ts'

type Request = Look & Pick<GenerativeRecipe, 'drift'> & { time: LookTime }

const getGenerator = async (manifest: GeneratorManifest): Promise<GeneratorFactory> =>
  manifest.kind === 'particles'
    ? (await import('./particles/particleGenerator.ts')).createParticleGenerator(manifest)
    : (await import('./shaderGenerators.ts')).createShaderGenerator(manifest)

/** Never more pixels than are shown. A processor that draws in a graphics card's place gets the share of those. */
function densityOf({ ctx }: PaintJob, renderScale: number): number {
  if (ctx.engine.drawsInSoftware && ctx.purpose !== 'detached') return renderScale * ctx.scale
  return Math.min(ctx.scale, renderScale * Math.min(2, Math.max(1, ctx.scale)))
}

function requestOf(job: PaintJob, fill: Fill, recipe: GenerativeRecipe, { params: defs }: GeneratorManifest): Request {
  const { params = {}, drift } = recipe
  const pace = defs.some(({ key }) => key === 'pace') ? createParamReader(defs, params).num('pace') : 1
  const time = lookTimeOf(job, fill, recipe, pace)
  return { seed: numberOf(recipe.seed, 1), params, drift, colors: resolvedColors(job, recipe), time }
}

function orderOf(
  job: PaintJob,
  generator: GeneratorFactory,
  { id }: GeneratorManifest,
  request: Request,
  renderScale: number,
): PictureOrder<Request> {
  const size = { width: job.box.width, height: job.box.height }
  const pixels = pixelsFor(size, densityOf(job, renderScale))
  const { stillTimeSec, lookSpeed } = request.time
  return {
    kind: JSON.stringify([id, size, pixels]),
    request,
    moves:
      stillTimeSec === undefined &&
      ((generator.moves && lookSpeed !== 0) || Object.keys(request.drift ?? {}).length > 0),
    create() {
      const target = plainTarget(`generative-${id}`, pixels)
      const instance = generator.create({ renderer: job.ctx.engine.app!.renderer, target, size })
      return {
        texture: target,
        draw({ time, drift, ...look }, showSeconds) {
          const moment = momentOf(time, showSeconds)
          instance.draw({ ...look, params: applyParamDrift(look.params, drift, moment.show) }, moment.look)
        },
        destroy() {
          instance.destroy()
          target.destroy(true)
        },
      }
    },
  }
}

const warned = new Set<unknown>()

/** Null when the generator can't be drawn: the fill's own clip or a poster stands in. */
export async function buildGenerativeFill(
  job: PaintJob,
  fill: Fill,
  recipe: GenerativeRecipe,
): Promise<Painted | null> {
  const { generator: id } = recipe
  const manifest = getGeneratorManifest(id)
  if (!manifest) {
    if (!warned.has(id)) console.warn(`[generative] No renderer for generator "${id}" — showing the fill's poster/loop`)
    warned.add(id)
    return null
  }
  try {
    const generator = await getGenerator(manifest)
    const request = requestOf(job, fill, recipe, manifest)
    const order = orderOf(job, generator, manifest, request, renderScaleOf(recipe, manifest.defaultRenderScale))
    const { width, height, outline } = job.box
    const show = (texture: Texture) => placeInBox(texture, { width, height, outline }, { fit: 'fill' }, 'fill')
    const { node } = job.ctx.engine.generativeLive.acquire(order, show)
    node.label = `generative-${id}`
    // Else the rows above it would be cut to where its particles happen to lie now.
    return { node, covers: true }
  } catch (error) {
    console.error(`[generative] Generator "${id}" failed to build:`, error)
    return null
  }
}
