import type { Layer } from '../../layers/layer.ts'
import { continueBuild } from '../builds/targets.ts'
import { renderAgain } from '../engine/fontArrivals.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import type { SubScene } from '../engine/SubScene.ts'
import type { BuildClaims, BuildContext, BuiltLayer } from '../engine/types.ts'
import { contentDigest } from '../layerDigests.ts'
import { withOwnClaims } from './buildContext.ts'
import { atEffectiveSize } from './renderLayer.ts'
import { applyCommonProperties } from './commonProperties.ts'
import { prepareBuildBlur } from '../builds/blurBank.ts'

/** Stretching further than this would show. */
const STRETCH_LIMIT = 4
/** Text re-wraps, and frames and groups lay out anew, when their size changes. */
const stretchable = new Set(['image', 'shape', 'vector', 'drawing'])

/**
 * The room must see no gap: what a layer showed stays while its new picture loads, and leaves when that has failed.
 * False when there is nothing to keep.
 */
function keepUntilLoaded({ engine, scene }: BuildContext, layer: Layer, late: Promise<boolean>): boolean {
  const shown = scene.displayCache.get(layer.id)
  const content = contentDigest(layer)
  if (!shown || shown.claims.latePaint) return false
  // It is tried once more after a failure, but not waited for again.
  if (shown.standsInFor?.content === content && shown.standsInFor.state === 'failed') return false
  const waiting: BuiltLayer['standsInFor'] = { content, state: 'loading' }
  shown.standsInFor = waiting
  void late.then((hasCome) => {
    waiting.state = hasCome ? 'loaded' : 'failed'
    const isWaitedFor = shown.standsInFor === waiting && scene.displayCache.get(layer.id) === shown
    if (isWaitedFor) renderAgain(engine, scene)
  })
  return true
}

/** Words never wait for a picture: neither those of a text nor those on a button. */
const latePictureOf = ({ type, text }: Layer, { latePaint }: BuildClaims) =>
  type === 'shape' && !text?.content ? latePaint : undefined

const standInState = ({ standsInFor }: BuiltLayer, layer: Layer) =>
  standsInFor?.content === contentDigest(layer) ? standsInFor.state : undefined

/** It shows what the layer was, and goes on doing so until a build with the new picture takes its place. */
export const isStandIn = (built: BuiltLayer, layer: Layer): boolean =>
  ['loading', 'loaded'].includes(standInState(built, layer) ?? '')

/** Building the layer now would only hold up whatever else changed on the slide. */
export const isLoading = (built: BuiltLayer, layer: Layer): boolean => standInState(built, layer) === 'loading'

/** Builds a layer from scratch; one that shows nothing is left out. */
export async function buildInto(
  built: Map<string, BuiltLayer>,
  ctx: BuildContext,
  layer: Layer,
  hash: string,
): Promise<void> {
  const own = withOwnClaims(ctx)
  const node = await own.renderLayer(layer)
  const late = node ? latePictureOf(layer, own.claims) : own.claims.late
  const isKept = ctx.purpose === 'live' && late && keepUntilLoaded(ctx, layer, late)
  if (isKept) ctx.engine.garbage.discard(node)
  if (isKept || !node) return
  if (ctx.purpose !== 'detached') await prepareBuildBlur(own)
  node.label ||= layer.id
  ctx.engine.layerBuildCount++
  built.set(layer.id, { node, hash, builtLayerSize: { width: layer.width, height: layer.height }, claims: own.claims })
}

const isStretchFactor = (factor: number) => factor >= 1 / STRETCH_LIMIT && factor <= STRETCH_LIMIT

/** While a layer is being resized its old picture is stretched; it is built anew when the drag has ended. */
export function canStretch(ctx: BuildContext, layer: Layer, built: BuiltLayer): boolean {
  if (!ctx.resizingLayerIds.has(layer.id) || !stretchable.has(layer.type)) return false
  const { width, height } = built.builtLayerSize
  if (!(width > 0 && height > 0 && layer.width > 0 && layer.height > 0)) return false
  return isStretchFactor(layer.width / width) && isStretchFactor(layer.height / height)
}

function stretched(layer: Layer, { builtLayerSize: { width, height } }: BuiltLayer): Layer {
  const [sx, sy] = [layer.width / width, layer.height / height]
  const scaled = { ...layer, width, height, scaleX: (layer.scaleX ?? 1) * sx, scaleY: (layer.scaleY ?? 1) * sy }
  if (layer.pivotOverride) return scaled
  // The pivot is the centre, and that must stay.
  return { ...scaled, x: layer.x + (layer.width - width) / 2, y: layer.y + (layer.height - height) / 2 }
}

export function applyCommonPropertiesBuilt(ctx: BuildContext, layer: Layer, built: BuiltLayer): void {
  const isStretched = canStretch(ctx, layer, built)
  applyCommonProperties(ctx, built.node, isStretched ? stretched(layer, built) : atEffectiveSize(ctx, layer))
}

/** Takes a layer off the scene's books and hands its node to whoever goes on showing it. */
export function releaseLayer(scene: SubScene, id: string): BuiltLayer | null {
  const built = scene.displayCache.get(id) ?? null
  scene.displayCache.delete(id)
  for (const [key, set] of built?.claims.textBuildTargets ?? [])
    if (scene.textBuilds.targets.get(key) === set) scene.textBuilds.targets.delete(key)
  return built
}

export function installLayer(engine: RenderEngine, scene: SubScene, id: string, built: BuiltLayer): void {
  const before = releaseLayer(scene, id)
  engine.garbage.discard(before?.node)
  scene.displayCache.set(id, built)
  for (const [key, set] of built.claims.textBuildTargets) {
    continueBuild(scene, before?.claims.textBuildTargets.get(key), set)
    scene.textBuilds.targets.set(key, set)
  }
}

/** The next pass builds everything anew; what is on stage goes on showing until then. */
export function forgetBuiltLayers(engine: RenderEngine, scene: SubScene): void {
  scene.lastRenderHash = ''
  for (const id of scene.displayCache.keys()) {
    const node = releaseLayer(scene, id)?.node
    // A group that shows one picture of its children holds none of them: nobody else would end these.
    if (!node?.parent) engine.garbage.discard(node)
  }
}
