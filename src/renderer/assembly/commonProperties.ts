import type { Container } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import { motionMarksOf } from '../engine/mediaContinuity.ts'
import { DEFAULT_SCENE } from '../engine/SubScene.ts'
import type { BuildContext } from '../engine/types.ts'
import { rendererPorts, type LayerMotionPose } from '../ports.ts'

interface BasePose {
  x: number
  y: number
  rotationRad: number
  scaleX: number
  scaleY: number
  alpha: number
}
type PlacingContext = Pick<BuildContext, 'purpose' | 'detachedMotionTimeMs' | 'scene' | 'slideSize'>

const toRadians = (degrees: number | undefined) => ((degrees || 0) * Math.PI) / 180
const numeric = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0)

/** A skew of 90 degrees has no scale that makes up for it. */
function undoSkew(scale: number, otherSkew: number): number {
  const cosine = Math.cos(otherSkew)
  return Math.abs(cosine) < 1e-6 ? scale : scale / cosine
}

/**
 * Puts a node where its layer lies on its parent, turned and scaled about the pivot. Groups stay untouched: their
 * children carry canvas coordinates.
 */
export function applyCommonProperties(ctx: PlacingContext, node: Container, layer: Layer): void {
  if (layer.type === 'group') return
  const [x, y, width, height] = [layer.x, layer.y, layer.width, layer.height].map(numeric) as [
    number,
    number,
    number,
    number,
  ]
  const pivot = layer.pivotOverride
  const [skewX, skewY] = [toRadians(layer.skewX), toRadians(layer.skewY)]
  const base: BasePose = {
    x: pivot ? x : x + width / 2,
    y: pivot ? y : y + height / 2,
    rotationRad: toRadians(layer.rotation),
    scaleX: undoSkew((layer.scaleX ?? 1) * (layer.flipX ? -1 : 1), skewY),
    scaleY: undoSkew((layer.scaleY ?? 1) * (layer.flipY ? -1 : 1), skewX),
    alpha: layer.opacity ?? 1,
  }
  node.pivot.set(pivot ? pivot.x : width / 2, pivot ? pivot.y : height / 2)
  node.skew.set(skewX, skewY)
  move(ctx, node, layer, base)
}

const moving = new WeakSet<Container>()

/** A picture that fills the slide or its frame must show no edge, and so grows a little. Anything else keeps its size. */
function motionBoundsOf({ slideSize }: PlacingContext, { type, parentId, x, y, width, height }: Layer) {
  const fillsSlide = x <= 0 && y <= 0 && x + width >= slideSize.width && y + height >= slideSize.height
  return type !== 'text' && (parentId || fillsSlide) ? { width, height } : undefined
}

function writePose(node: Container, base: BasePose, delta?: LayerMotionPose): void {
  node.position.set(base.x + (delta?.dx ?? 0), base.y + (delta?.dy ?? 0))
  node.rotation = base.rotationRad + toRadians(delta?.rotationDeg)
  node.scale.set(base.scaleX * (delta?.scale ?? 1), base.scaleY * (delta?.scale ?? 1))
  node.alpha = base.alpha * (delta?.opacity ?? 1)
}

function move(ctx: PlacingContext, node: Container, layer: Layer, base: BasePose): void {
  const { motion: port } = rendererPorts
  const bounds = motionBoundsOf(ctx, layer)
  if (!layer.motion) {
    stopMotion(node)
    writePose(node, base)
    return
  }
  if (ctx.purpose !== 'live') {
    const still =
      ctx.detachedMotionTimeMs === undefined ? undefined : port.evaluate(layer.motion, ctx.detachedMotionTimeMs, bounds)
    writePose(node, base, still)
    return
  }
  // Overlays stay when the slide changes, and so must not begin anew with it.
  const staysOn = layer.tier === 'background' || ctx.scene.name !== DEFAULT_SCENE
  const clock = staysOn ? 'background' : 'slide'
  const setLayerMotionTransform = (next: LayerMotionPose) => {
    if (node.destroyed) return false
    writePose(node, base, next)
    return true
  }
  moving.add(node)
  setLayerMotionTransform(
    port.register(node, layer.motion, setLayerMotionTransform, clock, bounds, motionMarksOf(layer)),
  )
}

export function stopMotion(node: Container): void {
  if (moving.delete(node)) rendererPorts.motion.unregister(node)
}
