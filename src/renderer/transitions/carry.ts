import { Container } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import { releaseLayer } from '../assembly/builtLayers.ts'
import { collectVideoFills, liveKeysOf, syncLiveInputs } from '../engine/mediaContinuity.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import type { SubScene } from '../engine/SubScene.ts'
import { rendererPorts } from '../ports.ts'
import { recipeOf } from '../../fills/motionFills.ts'

/** Layers on stage that go on playing across the change. Media that the next slide shows too is not among them. */
export function liveCarryLayerIds(
  engine: RenderEngine,
  next: readonly Layer[],
  { keepLiveInputs = false }: { keepLiveInputs?: boolean } = {},
  name?: string,
): ReadonlySet<string> {
  const { media, transition } = engine.scene(name)
  // During a running change the whole picture is frozen as it is.
  if (transition.transitionOverlay) return new Set()
  const coming = new Set(collectVideoFills(next).map(({ mediaKey }) => mediaKey))
  const plays = (mediaKey: string, fillId: string) =>
    mediaKey.startsWith('live') ? keepLiveInputs : rendererPorts.video.isFillPlaying(fillId)
  const leaving = [...media.prevVideoFillByMedia].filter(([key, fillId]) => !coming.has(key) && plays(key, fillId))
  return new Set(leaving.flatMap(([key]) => media.prevVideoLayerIdsByMedia.get(key) ?? []))
}

/** Lifts layers off the slide, so that they stay live in the overlay of the coming change. */
export function beginLiveCarry(engine: RenderEngine, layerIds: ReadonlySet<string>, name?: string): void {
  const scene = engine.scene(name)
  const { mainContainer: main, transition, media } = scene
  if (!main || transition.transitionOverlay || scene.isHalfBuilt) return
  cancelCarry(engine, scene)
  const found = [...layerIds]
    .map((id) => ({ id, built: scene.displayCache.get(id)! }))
    .filter(({ built }) => built && !built.node.destroyed && built.node.parent === main)
    .map((layer) => ({ ...layer, index: main.getChildIndex(layer.built.node) }))
    .sort((one, other) => one.index - other.index)
  if (!found.length) return
  const node = new Container({ label: `transition-carry:${scene.name}`, eventMode: 'none' })
  node.scale.copyFrom(main.scale)
  node.position.copyFrom(main.position)
  for (const { id, built } of found) {
    releaseLayer(scene, id)
    node.addChild(built.node)
  }
  const carried = media.entries.filter((entry) => found.some(({ id }) => id === entry.layerId))
  transition.transitionCarry = { node, layers: found, media: carried }
  transition.carryVideoFillIds = new Set(carried.map(({ fillId }) => fillId))
  transition.carryLiveInputKeys = liveKeysOf(carried)
  const [layers, splitIndex] = [found.length, found[0]!.index]
  rendererPorts.health.record('transition.liveCarry', { scene: scene.name, layers, splitIndex })
}

/** The change became a cut before it began: its layers go back, and the old slide stays whole until the new one comes. */
export function cancelCarry(engine: RenderEngine, scene: SubScene): void {
  const { transitionCarry: carry, transitionOverlay: overlay } = scene.transition
  if (carry && !overlay && scene.mainContainer)
    for (const { id, index, built } of carry.layers) {
      if (built.node.destroyed || scene.displayCache.has(id)) continue
      scene.mainContainer.addChildAt(built.node, Math.min(index, scene.mainContainer.children.length))
      scene.displayCache.set(id, built)
      for (const [key, set] of built.claims.textBuildTargets) scene.textBuilds.targets.set(key, set)
    }
  endCarry(engine, scene)
}

export function endCarry(engine: RenderEngine, scene: SubScene): void {
  const { transition, media } = scene
  if (!transition.transitionCarry) return
  engine.garbage.discard(transition.transitionCarry.node)
  transition.transitionCarry = null
  transition.carryVideoFillIds = new Set()
  transition.carryLiveInputKeys = new Set()
  syncLiveInputs(scene, liveKeysOf(media.entries))
  const shown = new Set(media.entries.map(({ fillId }) => fillId))
  rendererPorts.video.setPinnedFills(scene.videoPinOwner, shown)
  rendererPorts.video.setOnGlassFills(scene.videoPinOwner, shown)
}

/** Sound fades with its picture. */
export function followCarryAudio({ transition }: SubScene, level: number): void {
  for (const { fillId, fill } of transition.transitionCarry?.media ?? [])
    rendererPorts.video.setVolume(fillId, (fill.video?.volume ?? 1) * level, fill.video?.muted ?? true)
}

/** Layers of the next slide whose media are playing already. */
export function persistingMediaLayerIds(
  engine: RenderEngine,
  next: readonly Layer[],
  scene?: string,
): ReadonlySet<string> {
  const { prevVideoFillByMedia: playing, entries: shown } = engine.scene(scene).media
  const looks = new Set(shown.map(({ fill }) => JSON.stringify(recipeOf(fill))))
  const entries = collectVideoFills(next).filter(({ mediaKey, fill }) =>
    recipeOf(fill) ? looks.has(JSON.stringify(recipeOf(fill))) : mediaKey !== null && playing.has(mediaKey),
  )
  return new Set(entries.map(({ layerId }) => layerId))
}
