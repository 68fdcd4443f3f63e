import { Sprite, Texture, type Container } from 'pixi.js'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import { sceneViewport, type SubScene } from '../engine/SubScene.ts'
import type { MixWeights } from '../engine/types.ts'

const ERASER = 'transition-eraser'

const showsNothing = ({ mainContainer, transition, backdropRect }: SubScene) =>
  !mainContainer?.children.length && !transition.transitionOverlay && !backdropRect

/** Nothing but the scene lies on the surface so far, and its old picture is one piece. */
const canErase = (engine: RenderEngine, scene: SubScene, overlay: Container): boolean =>
  overlay.children.length === 1 &&
  (scene.backdrop || !engine.app!.renderer.background.alpha) &&
  [...engine.scenes.values()].every((other) => other === scene || other.order > scene.order || showsNothing(other))

/**
 * A mix without filters, which would cost a processor three more passes over the picture: the new slide is rubbed out
 * down to its weight and the old one added, which gives the same sum. False where only filters can give it.
 */
export function mixPlainly(engine: RenderEngine, scene: SubScene, overlay: Container, weights: MixWeights): boolean {
  const { bandGroup, mainContainer } = scene
  if (!engine.drawsInSoftware || !bandGroup || !mainContainer) return false
  const isErasing = canErase(engine, scene, overlay)
  if (!isErasing && engine.rendererKind !== 'canvas') return false
  overlay.alpha = weights.outgoing
  if (!isErasing) {
    // The last resort has no filters at all: both fade, which is a little thin in the middle.
    bandGroup.getChildByLabel(ERASER)?.destroy()
    mainContainer.alpha = weights.incoming
    return true
  }
  const eraser =
    bandGroup.getChildByLabel(ERASER) ?? new Sprite({ texture: Texture.WHITE, label: ERASER, blendMode: 'erase' })
  if (bandGroup.children[bandGroup.getChildIndex(overlay) - 1] !== eraser) {
    eraser.removeFromParent()
    bandGroup.addChildAt(eraser, bandGroup.getChildIndex(overlay))
  }
  eraser.setSize(sceneViewport(engine, scene))
  eraser.alpha = 1 - weights.incoming
  overlay.blendMode = 'add'
  return true
}

export function endPlainMix({
  bandGroup,
  mainContainer,
  transition: { transitionOverlay: overlay },
  motionState,
}: SubScene): void {
  bandGroup?.getChildByLabel(ERASER)?.destroy()
  if (overlay && !overlay.destroyed) overlay.blendMode = 'inherit'
  if (mainContainer) mainContainer.alpha = motionState?.alpha ?? 1
}
