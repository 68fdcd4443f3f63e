import { Container, Matrix, Sprite, type RenderTexture } from 'pixi.js'
import { fillOpacity, type Fill } from '../../../fills/fill.ts'
import { applyParamDrift } from '../../../fills/parameterSchemas.ts'
import { warpManifests, type WarpType } from '../../../fills/warpManifests.ts'
import { blendPictureOver } from '../../effects/blending.ts'
import type { PaintJob } from '../../fills/paintJob.ts'
import { destroyNode, own } from '../../gpu/ownership.ts'
import { createTarget, drawInto } from '../../gpu/targets.ts'
import { loadShader, type LoadedShader } from '../loadShader.ts'
import { lookTimeOf, momentOf, pixelsFor, plainTarget, renderScaleOf, resolvedColors } from '../lookTime.ts'
import { colorUniforms, createParamReader, paramUniforms } from '../paramReader.ts'
import { ShaderPicture, type UniformValues } from '../ShaderPicture.ts'
import { deriveShapeMap } from './shapeMapTexture.ts'
import { stainedGlass } from './stainedGlass.ts'
import { warpKinds } from './warpKinds.ts'

/** Answers the uniforms for each moment of the show, and whether they ever change. */
function uniformsOver(job: PaintJob, fill: Fill, { width, height }: RenderTexture) {
  const { type, warp = { params: {} } } = fill
  const [manifest, kind] = [warpManifests[type as WarpType], warpKinds[type as WarpType]]
  const time = lookTimeOf(job, fill, warp)
  const palette = { palette: manifest.palette, presets: [{ palette: manifest.defaultColors }] }
  const colors = colorUniforms(palette, resolvedColors(job, warp), kind.colors)
  const aspect = job.box.width / job.box.height
  const fixed: UniformValues = {
    ...colors,
    uAspect: aspect,
    uImageAspectRatio: aspect,
    uTargetSize: [job.box.width, job.box.height],
    uTexel: [1 / width, 1 / height],
    uPixelRatio: 1,
    uScale: 1,
    // A background that one can see fills the whole box.
    uClip: kind.drawsOutside ? 0 : 1 - ((colors['uColorBack'] as number[] | undefined)?.[3] ?? 0),
  }
  const at = (showSeconds: number): UniformValues => {
    const { show, look } = momentOf(time, showSeconds)
    const read = createParamReader(manifest.params, applyParamDrift(warp.params ?? {}, warp.drift, show))
    return { ...fixed, ...paramUniforms(manifest.params, read, kind.firstOption), ...kind.apply?.(read), uTime: look }
  }
  const changes = (!kind.isStatic && time.lookSpeed !== 0) || Object.keys(warp.drift ?? {}).length > 0
  return { at, moves: changes && time.stillTimeSec === undefined }
}

/** The warped picture over the plain one, as the row's blend mode and opacity say. */
function show({ box }: PaintJob, fill: Fill, source: RenderTexture | null, warped: RenderTexture): Sprite {
  const filter = source && blendPictureOver(warped, fill.blendMode, fillOpacity(fill))
  const sprite = new Sprite({
    label: 'warp-output',
    texture: filter ? source : warped,
    width: box.width,
    height: box.height,
  })
  if (!source) sprite.alpha = fillOpacity(fill)
  if (filter) sprite.filters = [filter]
  // The filter ends the picture that it reads.
  own(sprite, filter ?? warped)
  return sprite
}

function createShaderWarp(
  job: PaintJob,
  fill: Fill,
  shader: LoadedShader,
  beneath: Container,
  isBeneathMoving: boolean,
): Container {
  const { ctx, box } = job
  const { renderer } = ctx.engine.app!
  const hasContent = beneath.children.length > 0
  const pixels = pixelsFor(box, ctx.scale * renderScaleOf(fill.warp ?? {}, 1))
  const source = createTarget({ label: 'rt-warp-source', ...pixels, resolution: 1, antialias: true })
  const warped = plainTarget('rt-warp', pixels)
  const below = new Container({ label: 'warp-source', children: [hasContent ? beneath : stainedGlass(box)] })
  const drawSource = () =>
    drawInto(renderer, below, source, new Matrix().scale(pixels.width / box.width, pixels.height / box.height))
  drawSource()
  const { derive } = warpKinds[fill.type as WarpType]
  const map = derive && deriveShapeMap(renderer, source, derive)
  const picture = new ShaderPicture(shader, { uImage: source, ...(map && { uMap: map.texture }) })
  const uniforms = uniformsOver(job, fill, warped)
  const draw = (showSeconds: number) => {
    if (isBeneathMoving) drawSource()
    picture.draw(renderer, warped, { ...uniforms.at(showSeconds), ...map?.uniforms })
  }
  const isLive = ctx.purpose === 'live' && (uniforms.moves || isBeneathMoving)
  const stop = isLive ? ctx.engine.generativeAnimator.register({ moves: uniforms.moves, draw }) : draw(0)
  const stage = new Container({
    label: `warp-${fill.type}`,
    children: [show(job, fill, hasContent ? source : null, warped)],
  })
  stage.once('destroyed', () => {
    stop?.()
    picture.destroy()
    destroyNode(below)
    destroyNode(beneath)
  })
  own(stage, source, map?.texture)
  return stage
}

/** Answers what takes the rows below a warp over and shows them bent. One that fails leaves them as they are. */
export async function buildWarpStage(
  job: PaintJob,
  fill: Fill,
  isBeneathMoving: boolean,
): Promise<(beneath: Container) => Container> {
  const report = (error: unknown) => console.error(`[warp] "${fill.type}" failed to build:`, error)
  const shader = await loadShader(warpKinds[fill.type as WarpType].shader ?? fill.type).catch(report)
  return (beneath) => {
    try {
      return shader && job.ctx.engine.rendererKind !== 'canvas'
        ? createShaderWarp(job, fill, shader, beneath, isBeneathMoving)
        : beneath
    } catch (error) {
      report(error)
      beneath.removeFromParent()
      return beneath
    }
  }
}
