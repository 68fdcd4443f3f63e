import { Sprite, Texture } from 'pixi.js'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import { sceneViewport, type SubScene } from '../engine/SubScene.ts'
import { rendererPorts } from '../ports.ts'
import { crossfade, endCrossfade } from './crossfade.ts'
import { endPlainMix, mixPlainly } from './plainMix.ts'

/** After a GPU error mixes are suspended for a while, for one scene or for all. */
function isMixSuspended(engine: RenderEngine, scene: SubScene): boolean {
  const now = performance.now()
  const scopes = { scene: scene.transition, engine: engine.recovery }
  for (const [scope, state] of Object.entries(scopes)) {
    if (!state.mixSuppressionPending || now < state.mixSuppressedUntil) continue
    state.mixSuppressionPending = false
    const [surface, name] = [engine.surfaceLabel, scene.name]
    rendererPorts.health.record('transition.mixRestored', { surface, scene: name, scope })
  }
  return Object.values(scopes).some((state) => now < state.mixSuppressedUntil)
}

const BLACK = 'transition-black'

/** Leaving text lies beside the slide, so the black lies above both. */
function coverWithBlack(engine: RenderEngine, scene: SubScene, alpha: number): void {
  const { root } = scene
  const known = root?.getChildByLabel(BLACK)
  if (!root || !alpha) return known?.destroy()
  const cover = known ?? new Sprite({ texture: Texture.WHITE, label: BLACK, tint: '#000000' })
  cover.setSize(sceneViewport(engine, scene))
  cover.alpha = alpha
  if (root.children.at(-1) !== cover) root.addChild(cover)
}

/** False when the mix that is wanted can't run now, so that the change must be a cut. */
export function applyMix(engine: RenderEngine, scene: SubScene): boolean {
  const { bandGroup, mainContainer, transition, textBuilds } = scene
  const { transitionMix: mix, transitionOverlay: overlay } = transition
  const over = textBuilds.active?.over
  if (over && !over.destroyed) over.alpha = mix?.outgoing ?? 1
  const isSuspended = isMixSuspended(engine, scene)
  // Without the old picture, the new one alone would come out of the dark.
  if (!mix || !overlay || isSuspended || !bandGroup || !mainContainer) {
    endCrossfade(bandGroup, mainContainer, overlay)
    endPlainMix(scene)
    coverWithBlack(engine, scene, 0)
    return !(mix && isSuspended)
  }
  coverWithBlack(engine, scene, mix.black ?? 0)
  if (mixPlainly(engine, scene, overlay, mix)) endCrossfade(bandGroup, mainContainer, overlay)
  else {
    endPlainMix(scene)
    crossfade(bandGroup, mainContainer, overlay, mix)
    mainContainer.alpha = overlay.alpha = 1
  }
  return true
}
